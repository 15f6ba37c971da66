/*
 * Lays out the inbox as a table that renders just the rows near the visible part, with blank rows
 * holding the space of the others. The proposals, chosen folders and tags live in the rows passed
 * in, not here: each edit goes out through actions.change with the path of the note and comes back
 * as a new row. Row puts the cells together and decides what stands in for a proposal that is
 * still awaited or absent. The arithmetic for the blank rows relies on one common row height.
 */
import { Bot, Folder, LoaderCircle } from 'lucide-react';
import { RadioGroup } from 'radix-ui';
import { memo, type ReactNode, useRef, useState } from 'react';

import { describeFailure } from '../../../../shared/describe-failure';
import { classNames } from '../../lib/class-names';
import { useLanguage, useText } from '../../lib/language';
import { openFile } from '../../lib/open-outside';
import { hasFailed, type InboxRow } from '../../services/inbox-triage';
import type { FolderSuggestion } from '../../services/PARAService';
import { Badge } from '../ui/Badge';
import { FolderCombobox } from '../ui/FolderCombobox';
import { INBOX_TEXT } from './inbox-texts';
import { type RowActions, RowButtons } from './RowButtons';
import { TagsEditor } from './TagsEditor';
import { useRowsInView } from './use-rows-in-view';

interface OrganizationalTableProps {
  rows: InboxRow[];
  allFolders: string[];
  actions: RowActions;
}

/** The notes of the inbox, each with its proposed folder, tags and reason. */
export function OrganizationalTable({ rows, ...rest }: OrganizationalTableProps) {
  const table = useRef<HTMLTableElement>(null);
  const [isLow, setIsLow] = useState(true);
  // Setting state during render makes React render again before it shows anything, so the table is
  // never painted low with a taller row in it. The check of isLow lets this happen once; without
  // it the render would repeat without end.
  if (isLow && rows.some(hasMoreLines)) setIsLow(false); // and never back: the rows would move under the pointer
  // The slice runs from first up to but not including end. With 200 rows, first 50, end 80 and a
  // row height of 60, the gaps are 50 * 60 = 3000 and 120 * 60 = 7200 pixels high, so the
  // scrollbar behaves as if all rows were there.
  const { first, end, rowHeight } = useRowsInView(table, rows.length);
  const text = useText(INBOX_TEXT);
  const { file, manualFolder, aiTargetFolder, tags, reasonLabel, actions } = text;
  // The widths and the titles are matched by position, and the widths add up to 100%. A new column
  // needs an entry in both lists, a cell in Row and a larger colSpan in Gap.
  return (
    <table ref={table} className="inbox-table" data-low={isLow || undefined}>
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
        {first > 0 && <Gap height={first * rowHeight} />}
        {rows.slice(first, end).map((row, index) => (
          <Row key={row.file.path} row={row} place={first + index} {...rest} />
        ))}
        {end < rows.length && <Gap height={(rows.length - end) * rowHeight} />}
      </tbody>
    </table>
  );
}

/** Whether a row has more than the name of its note, or is about to. */
const hasMoreLines = ({ suggestion, isScanning, manualFolderPath }: InboxRow): boolean =>
  Boolean(suggestion || isScanning || manualFolderPath);

/** Stands for the rows out of sight. */
const Gap = ({ height }: { height: number }) => (
  <tr aria-hidden>
    <td colSpan={6} style={{ height, padding: 0, border: 0 }} />
  </tr>
);

/**
 * With memo, a row renders again when one of its props is a different object or value, so an edit
 * of one note leaves the others alone as long as their row objects, allFolders and actions keep
 * their identity. The place also changes when a note above leaves; RowButtons needs that to notice
 * that the row has moved.
 */
const Row = memo(function Row({
  row,
  place,
  allFolders,
  actions,
}: Omit<OrganizationalTableProps, 'rows'> & { row: InboxRow; place: number }) {
  const language = useLanguage();
  const text = INBOX_TEXT[language];
  const { file, suggestion, manualFolderPath, selectedFolderIndex, isScanning } = row;
  const { path, name } = file;
  // After a failure the reason holds an error, which is put into words in the current language;
  // otherwise the proposal's own reason is shown as it is.
  const reason = hasFailed(row) ? describeFailure(suggestion?.reason, language) : suggestion?.reason;
  // Binds the path of this note, so the cells pass just the fields they change. The type is taken
  // from the action itself and follows its signature.
  const edit = (values: Parameters<RowActions['change']>[1]) => actions.change(path, values);

  // A proposal comes first, even while the note is being scanned; then the sign of a running scan,
  // then the dash. A manual folder dims the proposed ones but does not disable them.
  const folders = () => {
    if (suggestion) {
      // Radio values are strings, so the index is converted on the way in and back: the third
      // choice is "2" in the group and 2 in the row.
      return (
        <RadioGroup.Root
          aria-label={text.aiTargetFolder}
          className={classNames('flex flex-col gap-1', manualFolderPath && 'opacity-40')}
          value={String(selectedFolderIndex)}
          onValueChange={(value) => edit({ selectedFolderIndex: Number(value) })}
        >
          {suggestion.folderSuggestions.map((choice, place) => (
            <FolderChoice key={place} value={String(place)} choice={choice} />
          ))}
        </RadioGroup.Root>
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

  // The half-typed tag is kept in the row as well, because a row that scrolls out of sight is
  // unmounted and would lose whatever its cells held themselves.
  return (
    <tr className="inbox-row">
      <Cell>
        <button
          type="button"
          className="mt-1 line-clamp-4 text-left in-data-low:line-clamp-2 text-sm font-medium wrap-anywhere hover:text-primary"
          data-tip={path}
          onClick={() => void openFile(path)}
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
            typed={row.typedTag}
            onType={(typedTag) => edit({ typedTag })}
            highlightTags={suggestion.newTags ?? []}
          />
        ) : (
          <Nothing />
        )}
      </Cell>
      <Cell>
        {reason ? (
          <p className="mt-1.25 text-xs text-muted-foreground wrap-anywhere">{reason}</p>
        ) : (
          <Nothing />
        )}
      </Cell>
      <Cell>
        <RowButtons row={row} place={place} actions={actions} />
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

/**
 * The value is the position of the choice in the list as a string, and has to match what the radio
 * group compares with its selected value.
 */
interface FolderChoiceProps {
  value: string;
  choice: FolderSuggestion;
}

function FolderChoice({ value, choice: { folder, reason, isNew } }: FolderChoiceProps) {
  const text = useText(INBOX_TEXT);
  // Splits the path after its last slash: "Projects/Garden" gives 9, so "Projects/" is greyed and
  // may shrink while "Garden" stands out. Without a slash, lastIndexOf returns -1 and the sum is
  // 0, which makes the whole text the name. An empty folder stands for the root and gets a label
  // instead.
  const nameAt = folder.lastIndexOf('/') + 1;
  return (
    <RadioGroup.Item
      value={value}
      className="inbox-folder"
      data-tip={[folder, reason].filter(Boolean).join('\n')}
    >
      <Folder aria-hidden />
      {/* One line high: when only a letter of the way to the folder would fit, it wraps out of sight; the name stays. */}
      <span className="flex h-lh min-w-0 flex-1 flex-wrap content-end overflow-hidden whitespace-pre">
        {folder ? (
          <>
            <span className="max-w-max grow basis-12 truncate text-muted-foreground">
              {folder.slice(0, nameAt)}
            </span>
            <span className="max-w-full truncate font-medium">{folder.slice(nameAt)}</span>
          </>
        ) : (
          <span className="text-muted-foreground">{text.root}</span>
        )}
      </span>
      {isNew && (
        <Badge tone="primary" className="max-lg:px-1 max-lg:[&>svg]:hidden">
          <Bot aria-hidden />
          {text.new}
        </Badge>
      )}
    </RadioGroup.Item>
  );
}
