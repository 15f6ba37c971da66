import { Brain, ChevronDown } from 'lucide-react';
import { memo, useLayoutEffect, useState } from 'react';

import { startStopwatch } from '../../../../../shared/stopwatch';
import { classNames } from '../../../lib/class-names';
import { useText } from '../../../lib/language';
import { plural } from '../../../lib/plural';
import { useThrottledText } from '../../reading/markdown/use-throttled-text';
import { isThinkingPartActivelyStreaming } from '../thinking-block-state';
import { FoldingBody } from './FoldingBody';

const MS_IN_S = 1000;

const TEXT = {
  en: {
    thinking: 'Thinking...',
    thoughts: 'Thoughts',
    thoughtFor: (seconds: number) => `Thought for ${plural(seconds, 'second')}`,
  },
  zh: {
    thinking: '思考中...',
    thoughts: '思考过程',
    thoughtFor: (seconds: number) => `思考了 ${seconds} 秒`,
  },
};

interface ThinkingBlockProps {
  text: string;
  /** More of it is still to come. */
  isStreaming?: boolean;
  /** The parent already has the inset of the message column. */
  noPadding?: boolean;
}

/** Reasoning of the model: expanded while it thinks, then collapsed to a line with the duration. */
export const ThinkingBlock = memo(function ThinkingBlock({
  text,
  isStreaming = false,
  noPadding = false,
}: ThinkingBlockProps) {
  const [isOpen, setIsOpen] = useState(isStreaming);
  const [hasCompleted, setHasCompleted] = useState(false);
  const [duration, setDuration] = useState<number>();
  const isActive = isThinkingPartActivelyStreaming(isStreaming, hasCompleted);
  const [wasActive, setWasActive] = useState(isActive);
  if (isActive !== wasActive) {
    setWasActive(isActive);
    setHasCompleted(wasActive);
    setIsOpen(isActive);
  }

  useLayoutEffect(() => {
    if (!isActive) return;
    const elapsed = startStopwatch();
    return () => setDuration(Math.ceil(elapsed() / MS_IN_S));
  }, [isActive]);

  return (
    <div className={classNames('my-2', !noPadding && 'reading-inset')}>
      <section
        className="thinking"
        data-open={isOpen || undefined}
        data-state={isActive ? 'active' : hasCompleted ? 'completed' : undefined}
      >
        <button type="button" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
          <Brain />
          <ThinkingLabel isStreaming={isActive} duration={duration} />
          <ChevronDown />
        </button>
        <FoldingBody isOpen={isOpen}>
          <ThoughtText text={text} isStreaming={isActive} />
        </FoldingBody>
      </section>
    </div>
  );
});

/** One element per line, for performance: the browser recomputes the layout of a growing paragraph with every word. */
function ThoughtText({ text, isStreaming }: { text: string; isStreaming: boolean }) {
  const lines = useThrottledText(text, isStreaming).split('\n');
  return (
    <div className="thought">
      {lines.map((line, index) => (
        <div key={index}>{line}</div>
      ))}
    </div>
  );
}

interface ThinkingLabelProps {
  isStreaming: boolean;
  /** In seconds; undefined when the thinking was over before the block was shown. */
  duration?: number;
}

export const ThinkingLabel = memo(function ThinkingLabel({ isStreaming, duration }: ThinkingLabelProps) {
  const text = useText(TEXT);
  if (isStreaming || duration === 0) return <span className="thinking-label">{text.thinking}</span>;
  return <span>{duration === undefined ? text.thoughts : text.thoughtFor(duration)}</span>;
});
