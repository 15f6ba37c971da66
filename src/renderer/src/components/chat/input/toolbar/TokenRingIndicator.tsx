/*
 * Draws the share of the context window in use as a ring, with the figures and a button to compact
 * in a popover. The numbers and both thresholds come from the token store; this component only
 * caps, colours and formats them. The same contextWindow goes into each question to the store, so
 * that ring, colour and limit refer to the same model.
 */
import { useState } from 'react';

import { useTokenStore } from '../../../../hooks/chat/useTokenStore';
import { useText } from '../../../../lib/language';
import { Button } from '../../../ui/Button';
import { Popover } from '../../../ui/Popover';

const TEXT = {
  en: {
    // The number is inserted as it comes, so the store has to round it.
    ring: (percent: number) => `Context: ${percent}%`,
    title: 'Context used',
    used: 'Used',
    limit: 'Limit',
    compact: 'Compact conversation',
    compacting: 'Compacting...',
  },
  zh: {
    ring: (percent: number) => `上下文: ${percent}%`,
    title: '上下文使用',
    used: '已用',
    limit: '上限',
    compact: '压缩对话',
    compacting: '压缩中...',
  },
};

/**
 * Half the stroke of 2.5 lies outside the radius: 9.75 + 1.25 = 11, which just fills the view box
 * of 22.
 */
const RADIUS = 9.75;
/**
 * About 61.3. The dash is as long as the whole circle and is pushed back by the unused part: at
 * 75% the offset is about 15.3, and three quarters stay visible.
 */
const CIRCUMFERENCE = 2 * Math.PI * RADIUS;

interface TokenRingIndicatorProps {
  /** Of the chosen model, in tokens. */
  contextWindow?: number;
  isCompacting?: boolean;
  isGenerating?: boolean;
  /** Without it there is no button to compact. */
  onCompact?: () => void;
}

/** Ring that shows how much of the context window is used. */
export function TokenRingIndicator({
  contextWindow,
  isCompacting = false,
  isGenerating = false,
  onCompact,
}: TokenRingIndicatorProps) {
  const text = useText(TEXT);
  const [isOpen, setIsOpen] = useState(false);
  const context = useTokenStore();
  // Beyond 100 the offset would turn negative and the bar would outgrow its track. The "Used"
  // figure is not capped and still tells by how much the limit is exceeded.
  const percent = Math.min(100, context.percent(contextWindow));
  // Danger is asked first: a context that is past both thresholds would otherwise stay at the
  // warning colour.
  const level = context.isDanger(contextWindow)
    ? 'text-destructive'
    : context.isWarning(contextWindow)
      ? 'text-warning'
      : 'text-primary';

  // A circle's stroke starts at three o'clock; the rotation by -90 degrees makes the ring fill
  // from the top.
  return (
    <Popover
      open={isOpen}
      onOpenChange={setIsOpen}
      side="top"
      align="end"
      className="w-56"
      trigger={
        <Button
          variant="ghost"
          size="sm"
          className="w-7 px-0"
          aria-label={text.ring(percent)}
          data-tip={text.ring(percent)}
        >
          <svg viewBox="0 0 22 22" className={`size-5.5! -rotate-90 ${level}`} fill="none" strokeWidth="2.5">
            <circle cx="11" cy="11" r={RADIUS} className="stroke-border-strong" />
            <circle
              cx="11"
              cy="11"
              r={RADIUS}
              stroke="currentColor"
              strokeLinecap="round"
              strokeDasharray={CIRCUMFERENCE}
              strokeDashoffset={CIRCUMFERENCE * (1 - percent / 100)}
              className="transition-[stroke-dashoffset] duration-500"
            />
          </svg>
        </Button>
      }
    >
      <div className="mb-2 font-medium">{text.title}</div>
      <dl className="space-y-1 text-xs">
        <Row label={text.used} value={formatTokens(context.used)} className={level} />
        <Row label={text.limit} value={formatTokens(context.limit(contextWindow))} />
      </dl>
      <div className="my-3 h-1.5 overflow-hidden rounded-full bg-muted">
        <div
          className={`h-full bg-current transition-[width] duration-slow ${level}`}
          style={{ width: `${percent}%` }}
        />
      </div>
      {onCompact && (
        <Button
          variant="secondary"
          size="sm"
          className="w-full"
          disabled={isCompacting || isGenerating}
          onClick={() => {
            // Nothing waits for the result: the popover closes at once, and on reopening
            // isCompacting decides the button's label.
            onCompact();
            setIsOpen(false);
          }}
        >
          {isCompacting ? text.compacting : text.compact}
        </Button>
      )}
    </Popover>
  );
}

/**
 * The class colours the value alone; the label stays muted.
 */
const Row = ({ label, value, className }: { label: string; value: string; className?: string }) => (
  <div className="flex justify-between">
    <dt className="text-muted-foreground">{label}</dt>
    <dd className={`tabular-nums ${className ?? ''}`}>{value}</dd>
  </div>
);

/**
 * 999 stays "999", 1000 becomes "1.0K" and 84,999 is rounded to "85.0K". There is no step for
 * millions: 1,000,000 reads "1000.0K".
 */
const formatTokens = (count: number): string =>
  count >= 1000 ? `${(count / 1000).toFixed(1)}K` : String(count);
