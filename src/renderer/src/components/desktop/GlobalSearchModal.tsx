/*
 * Lets the user search conversations from a text field and hands the chosen one to the caller. The
 * query goes into `useConversationSearch`, which returns the results and tells whether they answer
 * the query and whether the search is busy; the highlight and the handling of Enter depend on
 * these. Arrow keys and mouse movement share one highlight. Enter, a click on a row and a click on
 * an excerpt all end in `pick`, which reports the choice first and closes the dialog second.
 */
import { Clock, MessageSquare, Search, X } from 'lucide-react';
import { type KeyboardEvent, useEffect, useEffectEvent, useRef, useState } from 'react';

import { sayTitle } from '../../../../shared/placeholder-titles';
import type { ConversationSearchResult, FoundMessage } from '../../../../shared/types/conversations';
import type { FoundText } from '../../hooks/chat/open-conversations';
import { useConversationSearch } from '../../hooks/useConversationSearch';
import { useNow } from '../../hooks/useNow';
import { classNames } from '../../lib/class-names';
import { isComposing } from '../../lib/composing';
import { useLanguage, useText } from '../../lib/language';
import { Kbd } from '../ui/Badge';
import { IconButton } from '../ui/Button';
import { Dialog } from '../ui/Dialog';
import { EmptyState, Spinner } from '../ui/EmptyState';
import { relativeDay } from './relative-day';

const en = {
  title: 'Search conversations',
  placeholder: 'Search conversations... (Ctrl+K)',
  hint: 'Type to search conversation titles and content',
  noResults: 'No results found',
  searching: 'Searching...',
  clear: 'Clear',
};

/**
 * Typed by the English table, so a text added there without its translation here fails to compile.
 */
const zh: typeof en = {
  title: '搜索对话',
  placeholder: '搜索对话... (Ctrl+K)',
  hint: '输入关键词搜索对话标题和内容',
  noResults: '未找到结果',
  searching: '搜索中...',
  clear: '清除',
};

const TEXT = { en, zh };

interface GlobalSearchModalProps {
  open: boolean;
  onClose: () => void;
  /** With the message that was found, unless the conversation was found by its title. */
  onSelectConversation: (id: string, found?: FoundText) => void;
}

/** The search dialog: finds a conversation by its title or by the text of its messages. */
export function GlobalSearchModal({ open, onClose, ...search }: GlobalSearchModalProps) {
  const { title } = useText(TEXT);
  return (
    <Dialog
      open={open}
      onClose={onClose}
      title={title}
      bare
      width={560}
      className="mt-[calc(var(--window-height)*0.15-1rem)] max-h-[calc(var(--window-height)*0.85-1rem)] self-start overflow-hidden"
    >
      <ConversationSearch {...search} onClose={onClose} />
    </Dialog>
  );
}

/** Mounted only while the dialog is open, so that every opening starts with an empty state. */
function ConversationSearch({ onClose, onSelectConversation }: Omit<GlobalSearchModalProps, 'open'>) {
  const text = useText(TEXT);
  const [query, setQuery] = useState('');
  const { results, isAnswered, isBusy } = useConversationSearch(query);
  // The highlight is stored with the array of results it was set for. Comparing arrays by identity
  // makes it lapse in the same render in which new results arrive, without an effect: with place 3
  // chosen in one list, the next list starts at 0. This needs the hook to return the same array
  // for as long as its results stay the same, or the highlight would jump back at every render.
  const [choice, setChoice] = useState({ results, place: 0 });
  const highlighted = choice.results === results ? choice.place : 0; // new results reset the highlight to the first row
  const setHighlighted = (place: number) => setChoice({ results, place });
  const field = useRef<HTMLInputElement>(null);

  /** The query for which Enter was pressed before its results had arrived. */
  const [awaited, setAwaited] = useState<string>();

  // The default applies when no match is passed: Enter and a click on the row open the first
  // match, a clicked excerpt brings its own. The result is undefined when the list is empty, and
  // then nothing is reported and the dialog stays open.
  const pick = (result: ConversationSearchResult | undefined, match = result?.matches[0]) => {
    if (!result) return;
    // Only a match that carries a `messageId` can lead to a place inside the conversation;
    // otherwise the conversation is opened by its id alone. The query is passed on as typed,
    // untrimmed.
    if (match?.messageId) onSelectConversation(result.id, { messageId: match.messageId, text: query });
    else onSelectConversation(result.id);
    onClose();
  };
  // An effect event sees the results of the latest render, so the effect below can depend on
  // `isAwaited` alone and does not run again for each new array.
  const pickFirst = useEffectEvent(() => pick(results[0]));
  // Turns true when the answer arrives for the very text on which Enter was pressed. Enter on
  // "bean" before the answer sets `awaited` to "bean", and the first row is opened once
  // `isAnswered` follows. Typing on to "beans" in between clears `awaited`, so that answer opens
  // nothing by itself.
  const isAwaited = isAnswered && awaited === query;
  useEffect(() => {
    if (isAwaited) pickFirst();
  }, [isAwaited]);
  // Takes the keys that bubble up from the whole search area. Enter counts only when it comes from
  // the field, so that it still presses the clear button when that has the focus. Keys not used
  // here return before `preventDefault` and keep their normal effect, such as typing a letter.
  const takeKey = (event: KeyboardEvent) => {
    // While an input method composes a word, Enter and the arrows belong to it; taking them would
    // open a row in the middle of the word.
    if (isComposing(event)) return;
    // The highlight stops at both ends instead of wrapping: among 5 results it goes no further
    // down than 4 and no further up than 0.
    if (event.key === 'ArrowDown') setHighlighted(Math.min(highlighted + 1, results.length - 1));
    else if (event.key === 'ArrowUp') setHighlighted(Math.max(highlighted - 1, 0));
    else if (event.key === 'Enter' && event.target === field.current) {
      // Before the answer is there, the rows may belong to an earlier query, so the key press is
      // only remembered.
      if (isAnswered) pick(results[highlighted]);
      else setAwaited(query);
    } else return;
    // Without this the up and down arrows would also move the caret within the field.
    event.preventDefault();
  };

  // A busy search replaces the rows with the spinner. Otherwise an empty list says that nothing
  // was found only if the query is more than spaces and has been answered; in the other cases it
  // shows the hint.
  return (
    <div onKeyDown={takeKey}>
      <div className="flex h-13 shrink-0 items-center gap-2.5 border-b pr-3 pl-4 transition-colors focus-within:border-ring">
        <Search className="text-muted-foreground" />
        <input
          ref={field}
          role="combobox"
          aria-label={text.title}
          aria-expanded={results.length > 0}
          aria-controls="found-conversations"
          aria-activedescendant={results[highlighted] && `found-${results[highlighted].id}`}
          value={query}
          placeholder={text.placeholder}
          spellCheck={false}
          onChange={(event) => {
            setQuery(event.target.value);
            // A changed query voids an earlier Enter, which was meant for the old text.
            setAwaited(undefined);
          }}
          className="h-full min-w-0 flex-1 bg-transparent text-lg outline-none"
        />
        {query && (
          <IconButton
            label={text.clear}
            className="size-7"
            onClick={() => {
              setQuery('');
              // The clear button vanishes together with the query, so the focus has to be moved to
              // the field or it would be lost.
              field.current?.focus();
            }}
          >
            <X />
          </IconButton>
        )}
        <Kbd>ESC</Kbd>
      </div>
      <div
        id="found-conversations"
        role={results.length > 0 && !isBusy ? 'listbox' : undefined} // a list needs entries
        aria-label={results.length > 0 && !isBusy ? text.title : undefined}
        className="max-h-100 overflow-y-auto p-1.5"
      >
        {isBusy ? (
          <p
            role="status"
            className="flex items-center justify-center gap-2 p-8 text-sm text-muted-foreground"
          >
            <Spinner />
            {text.searching}
          </p>
        ) : (
          results.map((result, place) => (
            <ResultRow
              key={result.id}
              result={result}
              isHighlighted={place === highlighted}
              onHighlight={() => setHighlighted(place)}
              onPick={(match) => pick(result, match)}
            />
          ))
        )}
        {!isBusy && results.length === 0 && (
          <EmptyState icon={<Search />} title={query.trim() && isAnswered ? text.noResults : text.hint} />
        )}
      </div>
    </div>
  );
}

interface ResultRowProps {
  result: ConversationSearchResult;
  isHighlighted: boolean;
  onHighlight: () => void;
  /** With a message when its excerpt was clicked. */
  onPick: (match?: FoundMessage) => void;
}

/**
 * The `id` of the row must keep the form that the field's `aria-activedescendant` uses, since that
 * is how the highlight is announced while the focus stays in the field. The row takes the
 * highlight on mouse movement rather than on entry, so that a list scrolled by the arrow keys
 * under a resting pointer does not take it away.
 */
function ResultRow({ result, isHighlighted, onHighlight, onPick }: ResultRowProps) {
  const language = useLanguage();
  const now = useNow();
  const row = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // With `nearest` a row already in view does not move, and one outside is scrolled just far
    // enough to be seen.
    if (isHighlighted) row.current?.scrollIntoView({ block: 'nearest' });
  }, [isHighlighted]);
  // Matches in the title are left out, as the title is shown above anyway. Of one title match and
  // three message matches, the first two messages appear.
  const excerpts = result.matches.filter(({ role }) => role !== 'title').slice(0, 2);
  return (
    <div
      ref={row}
      id={`found-${result.id}`}
      role="option"
      aria-selected={isHighlighted}
      onMouseMove={isHighlighted ? undefined : onHighlight}
      onClick={() => onPick()}
      className={classNames('rounded-md px-3 py-2', isHighlighted && 'bg-accent text-accent-foreground')}
    >
      <div className="flex items-center gap-2.5">
        <MessageSquare className="text-muted-foreground" />
        <span className="min-w-0 flex-1 truncate text-base font-medium">
          {sayTitle(result.title, language)}
        </span>
        <span className="flex shrink-0 items-center gap-1 text-xs text-muted-foreground">
          <Clock className="size-3" />
          {relativeDay(result.updatedAt, language, now)}
        </span>
      </div>
      {excerpts.map((match, place) => (
        <p
          key={place}
          className="mt-0.5 truncate pl-6.5 text-sm text-muted-foreground"
          onClick={(event) => {
            // Otherwise the click would reach the row as well, which would pick the conversation a
            // second time, without this message.
            event.stopPropagation();
            onPick(match);
          }}
        >
          {match.excerpt}
        </p>
      ))}
    </div>
  );
}
