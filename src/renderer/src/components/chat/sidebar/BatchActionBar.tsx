import type { ConversationFolder } from '../../../../../shared/types/conversations';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { askConfirm, askText } from '../../ui/ask';
import { Button, type ButtonProps } from '../../ui/Button';
import { DropdownMenu, MenuItem } from '../../ui/Menu';
import type { BatchActions } from './sidebar-props';
import type { SidebarText } from './sidebar-texts';
import { splitTags } from './split-tags';

interface BatchActionBarProps extends BatchActions {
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
  onBatchDelete,
  onBatchArchive,
  onBatchMoveToFolder,
  onBatchAddTags,
}: BatchActionBarProps) {
  if (selectedIds.size === 0) return null;
  const ids = [...selectedIds];
  const withCount = (sentence: string) => sentence.replace('{count}', String(ids.length));
  /** After a failure they stay selected, so that it can be tried again. */
  const finish = (work: Promise<void>) => void work.then(onClearSelection, reportUnsaved);

  const addTags = async (add: NonNullable<typeof onBatchAddTags>) => {
    const tags = splitTags((await askText({ title: text.batchTag, description: text.tagQuestion })) ?? '');
    if (tags.length > 0) finish(add(ids, tags));
  };
  const deleteAll = async (remove: NonNullable<typeof onBatchDelete>) => {
    const isSure = await askConfirm({
      title: withCount(text.batchConfirmDelete),
      confirmLabel: text.batchDelete,
      variant: 'destructive',
    });
    if (isSure) finish(remove(ids));
  };

  return (
    <div
      className="list-batch"
      // Ignores the second click of a double click: it was meant for the row that this bar may now cover.
      onClickCapture={(event) => event.detail > 1 && event.stopPropagation()}
    >
      <span className="mr-auto px-1.5 font-medium whitespace-nowrap">{withCount(text.selectedCount)}</span>
      <BatchButton onClick={onSelectAllVisible}>{text.batchSelectAll}</BatchButton>
      {onBatchArchive && (
        <BatchButton onClick={() => finish(onBatchArchive(ids))}>{text.batchArchive}</BatchButton>
      )}
      {onBatchMoveToFolder && folders.length > 0 && (
        <DropdownMenu trigger={<BatchButton>{text.batchMove}</BatchButton>}>
          <MenuItem onSelect={() => finish(onBatchMoveToFolder(ids, null))}>{text.root}</MenuItem>
          {folders.map(({ id, name }) => (
            <MenuItem key={id} onSelect={() => finish(onBatchMoveToFolder(ids, id))}>
              {name}
            </MenuItem>
          ))}
        </DropdownMenu>
      )}
      {onBatchAddTags && (
        <BatchButton onClick={() => void addTags(onBatchAddTags)}>{text.batchTag}</BatchButton>
      )}
      {onBatchDelete && (
        <BatchButton className="text-destructive" onClick={() => void deleteAll(onBatchDelete)}>
          {text.batchDelete}
        </BatchButton>
      )}
      <BatchButton onClick={onClearSelection}>{text.batchCancel}</BatchButton>
    </div>
  );
}

const BatchButton = ({ className = '', ...rest }: ButtonProps) => (
  <Button variant="ghost" className={`h-6 rounded-sm px-1.5 text-xs ${className}`} {...rest} />
);
