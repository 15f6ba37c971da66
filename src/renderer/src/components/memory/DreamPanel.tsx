/*
 * Offers the button that starts a run and shows the state and the outcome of it. Both come from
 * the dream object that the parent passes in, so the panel holds no state. An answer takes one of
 * two ways: an error becomes an alert, and anything else is turned into short phrases by
 * describeRun.
 */
import { Sparkles } from 'lucide-react';

import { describeFailure } from '../../../../shared/describe-failure';
import type { DreamRunAnswer } from '../../../../shared/types/memory';
import { useLanguage } from '../../lib/language';
import { Badge } from '../ui/Badge';
import { Button } from '../ui/Button';
import { MEMORY_TEXT, type MemoryTexts } from './memory-texts';
import { CALL_FAILED, type useDreamRun } from './useDreamRun';

interface DreamPanelProps {
  dream: ReturnType<typeof useDreamRun>;
  /**
   * While this is false, the button is disabled, but an answer that is already there remains
   * visible.
   */
  isMemoryOn: boolean;
}

/** Starts a consolidation and reports what it did. */
export function DreamPanel({ dream, isMemoryOn }: DreamPanelProps) {
  const language = useLanguage();
  const text = MEMORY_TEXT[language];
  // Without an answer neither paragraph is shown. An error equal to CALL_FAILED gets a text of its
  // own; other errors are put into words by describeFailure.
  const { isRunning, answer } = dream;
  return (
    <section className="flex flex-col gap-2 rounded-lg border bg-panel p-4 shadow-card">
      <div className="flex items-center gap-4">
        <div className="min-w-0 flex-1">
          <h3 className="flex items-center gap-2 text-sm font-semibold">
            <Sparkles className="size-4 text-primary" aria-hidden />
            {text.dreamPanel}
            <Badge tone={isRunning ? 'primary' : 'neutral'} role="status">
              {isRunning ? text.dreamRunning : text.dreamIdle}
            </Badge>
          </h3>
          <p className="mt-0.5 text-xs text-muted-foreground">{text.dreamPanelHint}</p>
        </div>
        <Button
          variant="outline"
          size="sm"
          busy={isRunning}
          disabled={!isMemoryOn}
          onClick={() => void dream.run()}
        >
          {isRunning ? text.dreamRunning : text.runDream}
        </Button>
      </div>
      {answer && 'error' in answer && (
        <p role="alert" className="text-xs wrap-anywhere text-destructive">
          {answer.error === CALL_FAILED ? text.dreamFailed : describeFailure(answer.error, language)}
        </p>
      )}
      {answer && !('error' in answer) && (
        <p
          role="status"
          className="flex flex-wrap gap-x-4 gap-y-1 text-xs text-muted-foreground tabular-nums"
        >
          {describeRun(answer, text).map((part) => (
            <span key={part}>{part}</span>
          ))}
        </p>
      )}
    </section>
  );
}

/**
 * The type shuts out the error answer, which the panel has dealt with before. The phrases serve as
 * React keys, so no two of them may be alike.
 */
function describeRun(answer: Exclude<DreamRunAnswer, { error: string }>, text: MemoryTexts): string[] {
  // The presence of the key decides, not its value. Such an answer is reported by this phrase
  // alone, while rem.skipped below adds the same phrase in front of the other figures.
  if ('skipped' in answer) return [text.dreamSkipped];
  const { rem, deep } = answer;
  // Summaries and archived memories are reported even at 0, promotions and conflicts from 1 on.
  // With 3 summaries, 2 archived, 0 promoted, 1 conflict and both flags false, three phrases
  // remain. The filter drops exactly false, so each condition has to yield that and not 0 or an
  // empty string.
  return [
    rem.skipped && text.dreamSkipped,
    `${text.dreamLabel}: ${rem.summaries} ${text.dreamSummaries}`,
    `${text.dreamArchived}: ${deep.archived}`,
    deep.promoted > 0 && `${text.dreamPromoted}: ${deep.promoted}`,
    deep.conflicts > 0 && `${text.dreamConflicts}: ${deep.conflicts}`,
    deep.aggregates && text.dreamAggregates,
  ].filter((part) => part !== false);
}
