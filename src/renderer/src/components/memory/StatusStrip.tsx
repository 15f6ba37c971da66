/*
 * Sums up a MemoryStatus in three lines: on or off with the embedding model, a fixed sentence, and
 * the counts. It calculates nothing but the text for the dimensions; the numbers come ready from
 * the status.
 */
import { Sparkles } from 'lucide-react';

import { classNames } from '../../lib/class-names';
import { useText } from '../../lib/language';
import { MEMORY_TEXT } from './memory-texts';
import type { MemoryStatus } from './vector-memory-utils';

/** Whether memories are recalled, by which model, and how many there are. */
export function StatusStrip({ status }: { status: MemoryStatus }) {
  const text = useText(MEMORY_TEXT);
  // The leading space belongs to the suffix, so nothing is left over without dimensions: 4096
  // gives " (4096d)", null gives an empty string.
  const dims = status.dims === null ? '' : ` (${status.dims}d)`;
  // An empty model name falls back to the text for no model. The dream count goes by the ids of
  // the memories, while the sidebar goes by their sources, so the two numbers can differ.
  return (
    <div className="flex flex-col gap-0.5 text-sm">
      <p className="flex flex-wrap items-center gap-x-2">
        <span
          className={classNames('font-medium', status.enabled ? 'text-success' : 'text-muted-foreground')}
        >
          {status.enabled ? text.systemOn : text.systemOff}
        </span>
        <span className="size-1 rounded-full bg-border-strong" aria-hidden />
        <span className="min-w-0 wrap-anywhere text-muted-foreground">
          {`${text.modelLabel}: ${status.embeddingModelName || text.noModel}${dims}`}
        </span>
      </p>
      <p className="text-xs text-muted-foreground">{text.told}</p>
      <p className="flex flex-wrap gap-x-4 text-xs text-faint tabular-nums">
        <span>{`${text.totalLabel}: ${status.total}`}</span>
        <span>{`${text.enabledLabel}: ${status.enabledCount}`}</span>
        {status.dreamCount > 0 && (
          <span className="flex items-center gap-1">
            <Sparkles className="size-3" aria-hidden />
            {`${text.dreamLabel}: ${status.dreamCount}`}
          </span>
        )}
      </p>
    </div>
  );
}
