/*
 * Offers tools and notes for the text behind an "@" and reports the one that is chosen. Tools are
 * filtered at once from the given catalog, while notes come later from a debounced search through
 * window.api. Both lists share one run of indexes, tools first, which the highlight, the rendered
 * entries and the choice must count alike. Between two answers the previous notes stay, narrowed
 * to the current query.
 */
import { FileText, Wrench } from 'lucide-react';
import { useEffect, useState } from 'react';

import type { ToolCatalogEntry } from '../../../../../../shared/types/chat';
import type { NoteSearchResult } from '../../../../../../shared/types/notes';
import { useText } from '../../../../lib/language';
import { CaretPopover, NothingFound } from './CaretPopover';
import { filterTools, matchesQuery } from './filter-entries';
import { ListGroup } from './ListGroup';
import type { PopoverPosition } from './popover-position';
import { useHighlight } from './useHighlight';

const TEXT = {
  en: {
    list: 'Tools and files',
    tools: 'Tools',
    files: 'Files',
    nothingFound: 'No matching file or tool',
  },
  zh: { list: '工具 / 文件', tools: '工具', files: '文件', nothingFound: '未找到匹配的文件或工具' },
};

const MAX_NOTES = 8;

interface MentionPopoverProps {
  /** What was typed after the "@". */
  query: string;
  /**
   * The list grows to 18rem at most, or to the room given here if that is smaller.
   */
  position: PopoverPosition;
  tools: ToolCatalogEntry[];
  onSelect: (note: NoteSearchResult) => void;
  onToolSelect: (tool: ToolCatalogEntry) => void;
  onClose: () => void;
}

/** Suggestions for "@": tools, then notes. */
export function MentionPopover({
  query,
  position,
  tools: catalog,
  onSelect,
  onToolSelect,
  onClose,
}: MentionPopoverProps) {
  const tools = filterTools(catalog, query);
  const { notes, isLoading } = useNoteSearch(query);
  const choose = (index: number) => {
    // With two tools, index 3 gives no tool and notes[1]; index 0 gives a tool and notes[-2],
    // which is undefined.
    const [tool, note] = [tools[index], notes[index - tools.length]];
    if (tool) onToolSelect(tool);
    else if (note) onSelect(note);
  };
  const count = tools.length + notes.length;
  const { entryProps, activeId } = useHighlight(count, choose, { query, onClose, isLoading });
  const text = useText(TEXT);

  return (
    <CaretPopover
      position={position}
      label={text.list}
      activeId={activeId}
      width="30rem"
      height="18rem"
      onClose={onClose}
    >
      {count === 0 && <NothingFound>{text.nothingFound}</NothingFound>}
      <ListGroup icon={<Wrench className="size-3" />} label={text.tools}>
        {tools.map((tool, index) => (
          <div key={tool.name} className="ui-menu-item data-highlighted:bg-purple/12" {...entryProps(index)}>
            <Wrench aria-hidden />
            <span className="shrink-0">{tool.label}</span>
            <span className="min-w-0 flex-1 truncate text-right text-xs text-faint">{tool.description}</span>
          </div>
        ))}
      </ListGroup>
      <ListGroup icon={<FileText className="size-3" />} label={text.files}>
        {notes.map(({ path, name }, index) => (
          <div
            key={path}
            className="ui-menu-item data-highlighted:bg-info/12"
            {...entryProps(tools.length + index)}
          >
            <FileText aria-hidden />
            <span className="max-w-2/3 shrink-0 truncate" data-tip={name}>
              {name}
            </span>
            <span
              className="min-w-0 flex-1 truncate text-right font-mono text-2xs text-faint"
              data-tip={path}
            >
              {path}
            </span>
          </div>
        ))}
      </ListGroup>
    </CaretPopover>
  );
}

/** Debounced note search. Until new results arrive, only the old ones that still match the query can be chosen. */
function useNoteSearch(query: string): { notes: NoteSearchResult[]; isLoading: boolean } {
  // The query is stored with its notes to tell whether they are current. It is absent before the
  // first answer, so even an empty query counts as loading then.
  const [answer, setAnswer] = useState<{ query?: string; notes: NoteSearchResult[] }>({ notes: [] });
  const isLoading = answer.query !== query;
  useEffect(() => {
    let isCurrent = true; // a slow answer to an older query must not replace a newer one
    // A failed search also ends here, with an empty list, so that loading ends.
    const show = (notes: NoteSearchResult[]) => isCurrent && setAnswer({ query, notes });
    const search = () => {
      // A blank stands for an empty query, which finds the notes that were changed last.
      window.api.searchQuery(query || ' ', MAX_NOTES).then(
        (found) => show(found ?? []),
        () => show([]),
      );
    };
    // A key pressed within 150 ms restarts the wait, so "G" and "Ga" typed quickly cause one
    // search, for "Ga".
    const timer = setTimeout(search, query ? 150 : 50);
    return () => {
      // Clearing the timer stops a search that has not begun; the flag silences one that is
      // already under way.
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [query]);
  // If the answer for the empty query was Plan and Garden, typing "G" leaves Garden at once. A
  // current answer is shown unfiltered.
  const notes = isLoading
    ? answer.notes.filter(({ name, path }) => matchesQuery([name, path], query))
    : answer.notes;
  return { notes, isLoading };
}
