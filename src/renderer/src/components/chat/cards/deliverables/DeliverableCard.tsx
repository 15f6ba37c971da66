/*
 * Draws one deliverable as a list row and passes its clicks on to the opening helpers. The type
 * picks icon and colour, the title yields the badge, and the parent supplies the text as children,
 * so lists with different layouts can share the row. It holds no state of its own.
 */
import { FolderOpen } from 'lucide-react';
import type { ReactNode } from 'react';

import type { Deliverable } from '../../../../../../shared/types/deliverables';
import { classNames } from '../../../../lib/class-names';
import { extensionBadge, getDeliverableLook } from './deliverable-look';
import { openDeliverable, showDeliverableInFolder } from './open-deliverable';

interface DeliverableCardProps {
  deliverable: Deliverable;
  className: string;
  showInFolder: string;
  /**
   * Without this callback, files open in the default program, even those of a type that the panel
   * could show.
   */
  onOpenFilePreview?: (path: string) => void;
  /** Text between the icon and the badge. */
  children: ReactNode;
}

/** List item with two buttons: one opens the deliverable, the other shows it in its folder. */
export function DeliverableCard({
  deliverable,
  className,
  showInFolder,
  onOpenFilePreview,
  children,
}: DeliverableCardProps) {
  const { type, title, preview } = deliverable;
  const { icon: Icon, colour } = getDeliverableLook(type);
  // "Plan.md" gives "MD"; a title without a dot gives an empty string, which leaves the badge out.
  const badge = extensionBadge(title);
  // The click handlers can drop their promises with void, because both helpers catch and log their
  // own errors.
  return (
    <li className={classNames('deliverable group', className)}>
      <span className={classNames('deliverable-icon', colour)}>
        <Icon />
      </span>
      <button
        type="button"
        className="deliverable-open"
        data-tip={preview || title}
        onClick={() => void openDeliverable(deliverable, onOpenFilePreview)}
      >
        {children}
      </button>
      {badge && <span className={classNames('deliverable-badge', colour)}>{badge}</span>}
      <button
        type="button"
        className="deliverable-folder"
        data-tip={showInFolder}
        aria-label={showInFolder}
        onClick={() => void showDeliverableInFolder(deliverable)}
      >
        <FolderOpen />
      </button>
    </li>
  );
}
