/*
 * Lets a person type a query and see which memories are recalled for it, each with its category,
 * score and text. The query, the hits and the running state come from useRecallTest, so this
 * component only draws them and passes on typing, Enter and clicks. Hits are listed in the order
 * in which they arrive.
 */
import { Search } from 'lucide-react';

import { isComposing } from '../../lib/composing';
import { useLanguage } from '../../lib/language';
import { Badge } from '../ui/Badge';
import { Button } from '../ui/Button';
import { Input } from '../ui/Input';
import { getCategoryLabel } from './category-labels';
import { MEMORY_TEXT } from './memory-texts';
import type { useRecallTest } from './useRecallTest';

interface RecallTestProps {
  recall: ReturnType<typeof useRecallTest>;
  /**
   * Decides only which hints are shown. The field and the button work the same when the memory is
   * off.
   */
  isMemoryOn: boolean;
}

/** Shows what a chat message would be given from the memory. */
export function RecallTest({ recall, isMemoryOn }: RecallTestProps) {
  // The language itself is needed, not just the texts, because getCategoryLabel takes it as well.
  const language = useLanguage();
  const text = MEMORY_TEXT[language];
  // hits changes only when a search ends, so earlier results stay in sight while the query is
  // edited. A call that fails gives an empty list. Scores are cut to three decimals: 0.81249 is
  // shown as 0.812.
  const { query, hits, isSearching, search } = recall;
  const hasNone = hits.length === 0 && query !== '' && !isSearching && isMemoryOn;
  return (
    <section className="flex flex-col gap-3 rounded-lg border bg-panel p-4 shadow-card">
      <h3 className="flex items-center gap-2 text-sm font-semibold">
        <Search className="size-4 text-primary" aria-hidden />
        {text.recallTest}
      </h3>
      <div className="flex gap-2">
        <Input
          aria-label={text.recallTest}
          value={query}
          placeholder={text.recallPlaceholder}
          onChange={({ target }) => recall.setQuery(target.value)}
          onKeyDown={(event) => {
            // Enter also confirms a word in an input method, and that must not start a search. The
            // key goes past the disabled state of the button, but search itself returns on a blank
            // query and ignores a call while one is running.
            if (event.key === 'Enter' && !isComposing(event)) void search();
          }}
        />
        <Button disabled={!query.trim()} busy={isSearching} onClick={() => void search()}>
          {isSearching ? text.searching : text.search}
        </Button>
      </div>
      {!isMemoryOn && <p className="text-xs text-warning">{text.recallDisabledHint}</p>}
      <div role="status" className="contents">
        {hasNone && <p className="text-xs text-faint">{text.noRecallResults}</p>}
        {hits.length > 0 && (
          <ol className="flex flex-col gap-2">
            {hits.map(({ content, category, score }, place) => (
              <li key={place} className="rounded-md bg-muted px-3 py-2 text-sm">
                <p className="flex items-center gap-2 text-xs text-faint tabular-nums">
                  <Badge tone="primary">{getCategoryLabel(category, language)}</Badge>
                  {`${text.score} ${score.toFixed(3)}`}
                </p>
                <p className="mt-1 wrap-anywhere whitespace-pre-wrap">{content}</p>
              </li>
            ))}
          </ol>
        )}
      </div>
    </section>
  );
}
