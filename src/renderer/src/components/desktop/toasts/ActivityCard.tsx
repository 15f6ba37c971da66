/*
 * Turns one vault event into a card that times its own departure. The event type picks the label,
 * the colour and, except for a move, the icon beside the path; a move shows the old and the new
 * path instead. Path splits each of them into folder and file segments. The card cannot take
 * itself off the screen: when its time is over it hands its id to onRemove, and the parent has to
 * drop it from its list.
 */
import { File, FilePlus2, FileText, Folder, type LucideIcon, Move, Trash2 } from 'lucide-react';
import { type CSSProperties, useEffect, useState } from 'react';

import type { VaultFileEvent } from '../../../../../shared/types/notes';
import { classNames } from '../../../lib/class-names';
import { useText } from '../../../lib/language';
import { Badge } from '../../ui/Badge';

const SHOWN_MS = 3200;
/**
 * Time for the card to animate out after data-leaving is set. It is added to the time shown, so
 * onRemove is called after 3200 + 500 = 3700 ms.
 */
const LEAVING_MS = 500;

/**
 * The id tells apart two events for the same path, and is what onRemove receives.
 */
export interface Activity extends VaultFileEvent {
  id: string;
}

/**
 * The colour is a text class because the badge derives its background and dot from the current
 * colour, so one class tints them all.
 */
const KINDS: Record<Activity['type'], { icon: LucideIcon; colour: string }> = {
  create: { icon: FilePlus2, colour: 'text-success' },
  change: { icon: FileText, colour: 'text-warning' },
  delete: { icon: Trash2, colour: 'text-destructive' },
  move: { icon: Move, colour: 'text-purple' },
};

const en = {
  create: 'New',
  change: 'Changed',
  delete: 'Removed',
  move: 'Moved',
  dir: 'Folder',
  file: 'File',
  from: 'FROM',
  to: 'DEST',
};
/**
 * Typed after the English texts, so a missing translation fails to compile. The keys must also
 * cover the event types and item types, which are used directly to look up a label.
 */
const zh: typeof en = {
  create: '新建',
  change: '已修改',
  delete: '已移除',
  move: '空间移动',
  dir: '文件夹',
  file: '文件',
  from: '原位置',
  to: '新位置',
};
const TEXT = { en, zh };

interface ActivityCardProps {
  activity: Activity;
  onRemove: (id: string) => void;
}

/** A notification of one change in the vault; it disappears by itself. All its animations are in toasts.css. */
export function ActivityCard({ activity, onRemove }: ActivityCardProps) {
  const { id, type, path, oldPath = '', itemType } = activity;
  const text = useText(TEXT);
  const { icon: Icon, colour } = KINDS[type];
  const [leaving, setLeaving] = useState(false);

  // Both timers start when the card mounts. A new onRemove would clear them and start the full
  // time again, so the parent should pass a function that stays the same between renders.
  useEffect(() => {
    const leave = setTimeout(() => setLeaving(true), SHOWN_MS);
    const remove = setTimeout(() => onRemove(id), SHOWN_MS + LEAVING_MS);
    return () => {
      clearTimeout(leave);
      clearTimeout(remove);
    };
  }, [id, onRemove]);

  return (
    <div className="activity-card" data-type={type} data-leaving={leaving}>
      <div className="flex items-center justify-between gap-3">
        <Badge className={classNames('bg-current/10', colour)}>
          <span className="size-1.5 animate-pulse rounded-full bg-current" />
          {text[type]}
        </Badge>
        <span className="text-2xs text-faint">{text[itemType]}</span>
      </div>
      {type === 'move' ? (
        <div className="mt-2 grid grid-cols-[auto_1fr] items-center gap-x-2.5 gap-y-1 text-2xs text-faint">
          <span>{text.from}</span>
          <Path path={oldPath} itemType={itemType} colour={colour} className="opacity-60" />
          <span className="activity-line col-start-2" />
          <span>{text.to}</span>
          <Path path={path} itemType={itemType} colour={colour} />
        </div>
      ) : (
        <div className="mt-2 flex items-center gap-2.5">
          <Icon className={colour} />
          <Path path={path} itemType={itemType} colour={colour} />
        </div>
      )}
    </div>
  );
}

interface PathProps extends Pick<Activity, 'path' | 'itemType'> {
  colour: string;
  className?: string;
}

function Path({ path, itemType, colour, className }: PathProps) {
  // An empty path gives no segments, whereas splitting an empty string would give one empty
  // segment with an icon.
  const segments = path ? path.split('/') : [];
  return (
    <span
      className={classNames('flex min-w-0 flex-wrap items-center gap-x-1 text-xs select-text', className)}
    >
      {segments.map((segment, i) => {
        const last = i === segments.length - 1;
        // Whatever stands before the last segment must be a folder; only the last depends on the
        // item type. For a file "Inbox/tea.md", "Inbox" gets the folder icon and "tea.md" the file
        // icon.
        const isFolder = !last || itemType === 'dir';
        return (
          <span
            key={i}
            className={classNames('activity-segment', last ? 'max-w-full font-semibold' : 'text-faint')}
            style={{ '--place': i } as CSSProperties}
          >
            {isFolder ? <Folder className="size-3" /> : <File className={classNames('size-3', colour)} />}
            <span className={classNames('truncate', !last && 'max-w-30')}>{segment}</span>
            {!last && <span className="text-faint">/</span>}
          </span>
        );
      })}
    </span>
  );
}
