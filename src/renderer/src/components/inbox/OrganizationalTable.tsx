import { Bot, Check, Folder, LoaderCircle, RefreshCw } from 'lucide-react';
import { type KeyboardEvent, memo, type MouseEvent, type ReactNode } from 'react';

import type { Language } from '../../../../shared/types/settings';
import { classNames } from '../../lib/class-names';
import { onFirstClick } from '../../lib/first-click';
import { type InboxRow, type InboxTriage, targetFolder } from '../../services/inbox-triage';
import type { FolderSuggestion } from '../../services/PARAService';
import { Badge } from '../ui/Badge';
import { Button } from '../ui/Button';
import { FolderCombobox } from '../ui/FolderCombobox';
import { INBOX_TEXT } from './inbox-texts';
import { TagsEditor } from './TagsEditor';

interface RowActions extends Pick<InboxTriage, 'change' | 'scan' | 'ignore'> {
  /** Also receives the table row, whose neighbour takes the focus. */
  onAccept: (path: string, tableRow: HTMLElement | null) => void;
}

interface OrganizationalTableProps {
  rows: InboxRow[];
  allFolders: string[];
  language: Language;
  actions: RowActions;
}

/** The notes of the inbox, each with its proposed folder, tags and reason. */
export function OrganizationalTable({ rows, ...rest }: OrganizationalTableProps) {
  const text = INBOX_TEXT[rest.language];
  const { file, manualFolder, aiTargetFolder, tags, reasonLabel, actions } = text;
  return (
    <table className="inbox-table">
      <colgroup>
        {[12, 18, 25, 15, 20, 10].map((share, column) => (
          <col key={column} style={{ width: `${share}%` }} />
        ))}
      </colgroup>
      <thead>
        <tr>
          {[file, manualFolder, aiTargetFolder, tags, reasonLabel, actions].map((title) => (
            <th key={title} scope="col">
              {title}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map((row) => (
          <Row key={row.file.path} row={row} {...rest} />
        ))}
      </tbody>
    </table>
  );
}

const Row = memo(function Row({
  row,
  allFolders,
  language,
  actions,
}: Omit<OrganizationalTableProps, 'rows'> & { row: InboxRow }) {
  const text = INBOX_TEXT[language];
  const { file, suggestion, manualFolderPath, selectedFolderIndex, isScanning, isMoving } = row;
  const { path, name } = file;
  const edit = (values: Parameters<RowActions['change']>[1]) => actions.change(path, values);

  const folders = () => {
    if (suggestion) {
      return (
        <div
          role="radiogroup"
          aria-label={text.aiTargetFolder}
          className={classNames('flex flex-col gap-1', manualFolderPath && 'opacity-40')}
        >
          {suggestion.folderSuggestions.map((choice, place) => (
            <FolderChoice
              key={place}
              choice={choice}
              isChosen={place === selectedFolderIndex}
              onChoose={() => edit({ selectedFolderIndex: place })}
              language={language}
            />
          ))}
        </div>
      );
    }
    if (!isScanning) return <Nothing />;
    return (
      <span className="mt-1 flex items-center gap-1.5 text-xs text-muted-foreground">
        <LoaderCircle className="size-3.5 animate-spin" aria-hidden />
        {text.analysing}
      </span>
    );
  };

  return (
    <tr>
      <Cell>
        <button
          type="button"
          className="mt-1 line-clamp-4 text-left text-sm font-medium wrap-anywhere hover:text-primary"
          data-tip={path}
          onClick={() => void window.api.openFile(path).catch(() => {})}
        >
          {name}
        </button>
      </Cell>
      <Cell>
        <FolderCombobox
          value={manualFolderPath}
          onChange={(folder) => edit({ manualFolderPath: folder })}
          folders={allFolders}
          label={text.manualFolder}
          placeholder={text.selectFolder}
          searchPlaceholder={text.searchFolder}
          createLabel={text.createFolder}
          clearLabel={text.clearFolder}
          className="inbox-manual-folder"
        />
      </Cell>
      <Cell>{folders()}</Cell>
      <Cell>
        {suggestion ? (
          <TagsEditor
            tags={row.tags}
            onChange={(tags) => edit({ tags })}
            highlightTags={suggestion.newTags ?? []}
            removeLabel={text.removeTag}
          />
        ) : (
          <Nothing />
        )}
      </Cell>
      <Cell>
        {suggestion?.reason ? (
          <p className="mt-1.25 text-xs text-muted-foreground wrap-anywhere">{suggestion.reason}</p>
        ) : (
          <Nothing />
        )}
      </Cell>
      <Cell>
        <div className="flex flex-col gap-1.5">
          {suggestion || manualFolderPath ? (
            <>
              <ActionButton
                isWaiting={isMoving}
                isOff={!targetFolder(row)}
                onAct={(button) => actions.onAccept(path, button.closest('tr'))}
              >
                {isMoving ? <LoaderCircle className="animate-spin" aria-hidden /> : <Check aria-hidden />}
                {text.accept}
              </ActionButton>
              <ActionButton isQuiet isWaiting={isMoving} onAct={() => actions.ignore(path)}>
                {text.ignore}
              </ActionButton>
            </>
          ) : (
            <ActionButton isQuiet isWaiting={isScanning} onAct={() => void actions.scan(path)}>
              <RefreshCw className={isScanning ? 'animate-spin' : undefined} aria-hidden />
              {isScanning ? text.wait : text.aiScan}
            </ActionButton>
          )}
        </div>
      </Cell>
    </tr>
  );
});

/** All rows are equally high and their cells scroll, so that an arriving proposal moves no other row. */
const Cell = ({ children }: { children: ReactNode }) => (
  <td>
    <div className="inbox-cell">{children}</div>
  </td>
);

const Nothing = () => <span className="mt-0.75 inline-block text-faint">-</span>;

interface ActionButtonProps {
  isQuiet?: boolean;
  /** Takes no clicks for the moment but keeps the focus, which a disabled button loses. */
  isWaiting: boolean;
  isOff?: boolean;
  onAct: (button: HTMLElement) => void;
  children: ReactNode;
}

function ActionButton({ isQuiet, isWaiting, isOff, onAct, children }: ActionButtonProps) {
  const act = ({ currentTarget }: MouseEvent) => {
    if (!isWaiting) onAct(currentTarget as HTMLElement);
  };
  return (
    <Button
      size="sm"
      variant={isQuiet ? 'outline' : 'default'}
      className={classNames('w-full px-1 max-lg:[&>svg]:hidden', isWaiting && 'opacity-50')}
      aria-disabled={isWaiting || undefined}
      disabled={isOff}
      onClick={onFirstClick(act)}
      onKeyDown={ignoreRepeats}
    >
      {children}
    </Button>
  );
}

/** The focus goes on to the next note, where a key that is held down would act again. */
const ignoreRepeats = (event: KeyboardEvent) => event.repeat && event.key !== 'Tab' && event.preventDefault();

interface FolderChoiceProps {
  choice: FolderSuggestion;
  isChosen: boolean;
  onChoose: () => void;
  language: Language;
}

function FolderChoice({
  choice: { folder, reason, isNew },
  isChosen,
  onChoose,
  language,
}: FolderChoiceProps) {
  const text = INBOX_TEXT[language];
  const nameAt = folder.lastIndexOf('/') + 1;
  return (
    <button
      type="button"
      role="radio"
      aria-checked={isChosen}
      className="inbox-folder"
      data-tip={[folder, reason].filter(Boolean).join('\n')}
      onClick={onChoose}
    >
      <Folder aria-hidden />
      <span className="min-w-0 flex-1 truncate">
        {folder ? (
          <>
            <span className="text-muted-foreground">{folder.slice(0, nameAt)}</span>
            <span className="font-medium">{folder.slice(nameAt)}</span>
          </>
        ) : (
          <span className="text-muted-foreground">{text.root}</span>
        )}
      </span>
      {isNew && (
        <Badge tone="primary">
          <Bot aria-hidden />
          {text.new}
        </Badge>
      )}
    </button>
  );
}
