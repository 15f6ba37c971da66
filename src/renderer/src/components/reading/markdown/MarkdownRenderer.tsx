import { memo, useDeferredValue, useMemo } from 'react';

import type { MessageDensity } from '../../../../../shared/types/settings';
import { classNames } from '../../../lib/class-names';
import { PartErrorBoundary } from '../../ui/PartErrorBoundary';
import { CalloutCard } from './CalloutCard';
import { EChartsStreamBlock } from './charts/EChartsBlock';
import { MermaidBlock } from './charts/MermaidBlock';
import type { ReadingOptions } from './elements';
import { GrowingContext } from './growing';
import { MarkdownSegment } from './MarkdownSegment';
import {
  type ContentSegment,
  hasFootnotes,
  preprocessStreamingMarkdown,
  splitSpecialBlocks,
} from './split-special-blocks';
import { useProgressiveList } from './use-progressive-list';
import { useThrottledText } from './use-throttled-text';

interface MarkdownRendererProps extends ReadingOptions {
  content: string;
  /** More text is still to come. */
  isStreaming?: boolean;
  density?: MessageDensity;
  /** Leaves out the inset of the message column. */
  noPadding?: boolean;
}

/** The classes of the densities; reading.css says what they change. */
export const densityClasses: Partial<Record<string, string>> = {
  compact: 'reading-compact',
  default: 'reading-default',
  comfortable: 'reading-comfortable',
};

/** Renders Markdown with the extensions of notes and answers, such as callouts, charts, diagrams and wiki links. */
export const MarkdownRenderer = memo(function MarkdownRenderer({
  content,
  isStreaming = false,
  density = 'default',
  noPadding = false,
  ...options
}: MarkdownRendererProps) {
  const wasStreaming = useDeferredValue(isStreaming);
  const isGrowing = isStreaming || wasStreaming; // the final text may be long and must not block the window
  const text = useThrottledText(content, isGrowing);
  const segments = useMemo(() => cutIntoSegments(text, isGrowing), [text, isGrowing]);
  return (
    <div className={classNames('reading', densityClasses[density], !noPadding && 'reading-inset')}>
      {useProgressiveList(segments).map((segment, index) => (
        <PartErrorBoundary key={index} resetOn={Object.values(segment).join()}>
          <GrowingContext value={isGrowing && index === segments.length - 1}>
            <Segment segment={segment} {...options} />
          </GrowingContext>
        </PartErrorBoundary>
      ))}
    </div>
  );
});

function cutIntoSegments(written: string, isStreaming: boolean): ContentSegment[] {
  const text = written.replace(/\r\n?/g, '\n');
  const whole = isStreaming ? preprocessStreamingMarkdown(text) : text;
  // Footnotes are numbered and linked through the whole text, so it must stay in one piece.
  return hasFootnotes(whole) ? [{ type: 'markdown', content: whole }] : splitSpecialBlocks(whole);
}

function Segment({ segment, onOpenWebPreview, ...options }: { segment: ContentSegment } & ReadingOptions) {
  switch (segment.type) {
    case 'echarts':
      return <EChartsStreamBlock jsonString={segment.json} />;
    case 'mermaid':
      return <MermaidBlock code={segment.code} />;
    case 'callout':
      return <CalloutCard {...segment} {...options} />;
    case 'markdown':
      return <MarkdownSegment content={segment.content} onOpenWebPreview={onOpenWebPreview} {...options} />;
  }
}
