/*
 * Shows a toolbar for the selected conversations and runs one batch action on their ids. Archiving
 * and moving start at the click, while tagging and deleting first wait for a dialog. The actions
 * end in finish, which clears the selection on success and reports a failure otherwise. The
 * selection itself belongs to the parent, which passes it in and gets the callbacks.
 */
import type { ConversationFolder, ConversationSummary } from '../../../../../shared/types/conversations';
import type { Language } from '../../../../../shared/types/settings';
import {
  batchAddTags,
  batchArchive,
  batchDelete,
  batchMoveToFolder,
} from '../../../hooks/chat/useConversationList';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { askText } from '../../ui/ask';
import { Button, type ButtonProps } from '../../ui/Button';
import { DropdownMenu, MenuItem } from '../../ui/Menu';
import { confirmDeletion } from './confirm-deletion';
import { type SidebarText, TEXT } from './sidebar-texts';
import { splitTags } from './split-tags';

interface BatchActionBarProps {
  text: SidebarText;
  selected: ConversationSummary[];
  folders: ConversationFolder[];
  onSelectAllVisible: () => void;
  onClearSelection: () => void;
}

/**
 * A function of the language instead of finished text, so that askText can supply the language for
 * the wording.
 */
const askForTags = (language: Language) => ({
  title: TEXT[language].batchTag,
  description: TEXT[language].tagQuestion,
});

/** Toolbar with batch actions for all selected conversations. */
export function BatchActionBar({
  text,
  selected,
  folders,
  onSelectAllVisible,
  onClearSelection,
}: BatchActionBarProps) {
  // The component calls no hooks, so it may return early; a hook added later has to stand above
  // this line.
  if (selected.length === 0) return null;
  // Handlers keep the ids of the render in which they were clicked, so a selection that changes
  // while a dialog is open does not alter what is tagged or deleted.
  const ids = selected.map(({ id }) => id);
  /** After a failure they stay selected, so that it can be tried again. */
  const finish = (work: Promise<void>) => void work.then(onClearSelection, reportUnsaved);

  const addTags = async () => {
    // A dismissed dialog counts as empty input, and without a tag nothing is sent and the
    // selection stays.
    const tags = splitTags((await askText('sidebar-name:tags', askForTags)) ?? '');
    if (tags.length > 0) finish(batchAddTags(ids, tags));
  };
  const deleteAll = async () => {
    const isSure = await confirmDeletion(...selected.map(({ title }) => title));
    if (isSure) finish(batchDelete(ids));
  };

  return (
    <div className="list-batch">
      <span className="mr-auto px-1.5 font-medium whitespace-nowrap">
        {text.selectedCount.replace('{count}', String(ids.length))}
      </span>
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

/**
 * The empty default keeps the word undefined out of the class list. The other props are spread
 * last, so they win over the variant.
 */
const BatchButton = ({ className = '', ...rest }: ButtonProps) => (
  <Button variant="ghost" className={`h-6 rounded-sm px-1.5 text-xs ${className}`} {...rest} />
);
