/*
 * Shows the current project, or the inbox if there is none, on a button that opens a menu of all
 * projects. The choice belongs to the parent: picking an item only calls `onProjectChange`, and
 * the tick moves when a new `projectId` comes in. The folder names come over the bridge and are
 * requested again at each opening of the menu.
 */
import { ChevronDown, FolderClosed, Inbox } from 'lucide-react';

import { useLoaded } from '../../../../hooks/useLoaded';
import { useText } from '../../../../lib/language';
import { DropdownMenu, MenuCheckItem, MenuLabel } from '../../../ui/Menu';

const TEXT = {
  en: {
    inbox: 'Inbox',
    switchProject: 'Switch Project',
    whatIsOne: 'Each folder in “1. Project” is a project',
  },
  zh: {
    inbox: '收件箱',
    switchProject: '切换 Project',
    whatIsOne: '「1. Project」中的每个文件夹都是一个项目',
  },
};

interface ProjectIndicatorProps {
  /** The name of a folder among the vault's projects; null for none. */
  projectId: string | null;
  /**
   * Receives null when the inbox is picked, the same value that `projectId` has for no project.
   */
  onProjectChange: (name: string | null) => void;
}

/** Shows the project of the conversation; its menu switches to another one. */
export function ProjectIndicator({ projectId, onProjectChange }: ProjectIndicatorProps) {
  const text = useText(TEXT);
  // Without a loaded value the menu offers just the inbox. The button does not depend on this
  // list: a project that is missing from it still shows its name there, while no item is ticked.
  const { value: projects = [], reload } = useLoaded(async () => window.api.projectList());

  return (
    <DropdownMenu
      className="max-w-72"
      onOpenChange={(isOpen) => void (isOpen && reload())} // a project is a folder, which may have been made meanwhile
      trigger={
        <button
          type="button"
          className="group flex h-6.5 min-w-0 items-center gap-1.5 rounded-sm px-2 text-xs text-muted-foreground hover:bg-accent hover:text-accent-foreground data-[state=open]:bg-accent"
          data-tip={text.switchProject}
        >
          {projectId === null ? (
            <Inbox className="size-3.5" />
          ) : (
            <FolderClosed className="size-3.5 text-primary" />
          )}
          <span className="truncate">{projectId ?? text.inbox}</span>
          <ChevronDown className="size-3 transition-transform duration-base group-data-[state=open]:rotate-180" />
        </button>
      }
    >
      <MenuLabel>{text.switchProject}</MenuLabel>
      <div className="max-h-75 overflow-y-auto">
        <MenuCheckItem icon={<Inbox />} checked={projectId === null} onSelect={() => onProjectChange(null)}>
          {text.inbox}
        </MenuCheckItem>
        {projects.map((name) => (
          <MenuCheckItem
            key={name}
            icon={<FolderClosed />}
            checked={name === projectId}
            onSelect={() => onProjectChange(name)}
          >
            {name}
          </MenuCheckItem>
        ))}
      </div>
      <MenuLabel>{text.whatIsOne}</MenuLabel>
    </DropdownMenu>
  );
}
