import type { ConversationFolder } from '../../../../../shared/types/conversations';
import {
  batchAddTags,
  batchArchive,
  batchDelete,
  batchMoveToFolder,
} from '../../../hooks/chat/useConversationList';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { askConfirm, askText } from '../../ui/ask';
import { Button, type ButtonProps } from '../../ui/Button';
import { DropdownMenu, MenuItem } from '../../ui/Menu';
import type { SidebarText } from './sidebar-texts';
import { splitTags } from './split-tags';

interface BatchActionBarProps {
  text: SidebarText;
  selectedIds: ReadonlySet<string>;
  folders: ConversationFolder[];
  onSelectAllVisible: () => void;
  onClearSelection: () => void;
}

/** Toolbar with batch actions for all selected conversations. */
export function BatchActionBar({
  text,
  selectedIds,
  folders,
  onSelectAllVisible,
  onClearSelection,
}: BatchActionBarProps) {
  if (selectedIds.size === 0) return null;
  const ids = [...selectedIds];
  const withCount = (sentence: string) => sentence.replace('{count}', String(ids.length));
  /** After a failure they stay selected, so that it can be tried again. */
  const finish = (work: Promise<void>) => void work.then(onClearSelection, reportUnsaved);

  const addTags = async () => {
    const tags = splitTags((await askText({ title: text.batchTag, description: text.tagQuestion })) ?? '');
    if (tags.length > 0) finish(batchAddTags(ids, tags));
  };
  const deleteAll = async () => {
    const isSure = await askConfirm({
      title: withCount(text.batchConfirmDelete),
      confirmLabel: text.batchDelete,
      variant: 'destructive',
    });
    if (isSure) finish(batchDelete(ids));
  };

  return (
    <div className="list-batch">
      <span className="mr-auto px-1.5 font-medium whitespace-nowrap">{withCount(text.selectedCount)}</span>
      <BatchButton onClick={onSelectAllVisible}>{text.batchSelectAll}</BatchButton>
      <BatchButton onClick={() => finish(batchArchive(ids))}>{text.batchArchive}</BatchButton>
      {folders.length > 0 && (
        <DropdownMenu trigger={<BatchButton>{text.batchMove}</BatchButton>}>
          <MenuItem onSelect={() => finish(batchMoveToFolder(ids, null))}>{text.root}</MenuItem>
          {folders.map(({ id, name }) => (
            <MenuItem key={id} onSelect={() => finish(batchMoveToFolder(ids, id))}>
              {name}
            </MenuItem>
          ))}
        </DropdownMenu>
      )}
      <BatchButton onClick={() => void addTags()}>{text.batchTag}</BatchButton>
      <BatchButton className="text-destructive" onClick={() => void deleteAll()}>
        {text.batchDelete}
      </BatchButton>
      <BatchButton onClick={onClearSelection}>{text.batchCancel}</BatchButton>
    </div>
  );
}

const BatchButton = ({ className = '', ...rest }: ButtonProps) => (
  <Button variant="ghost" className={`h-6 rounded-sm px-1.5 text-xs ${className}`} {...rest} />
);
