import { Maximize2 } from 'lucide-react';
import { type RefObject, useCallback, useEffect, useId, useRef, useState } from 'react';

import { describeFailure } from '../../../../../../shared/describe-failure';
import { useChartTheme } from '../../../../hooks/useChartTheme';
import { useLanguage } from '../../../../lib/language';
import { beginDrawing } from '../../../../lib/stopped-window';
import { IconButton } from '../../../ui/Button';
import { FailureBox } from '../../../ui/PartErrorBoundary';
import { useIsGrowing } from '../growing';
import { nameDiagram } from './chart-names';
import { showLetters } from './diagram-text';
import { DiagramViewer } from './DiagramViewer';
import { LoadingBlock } from './LoadingBlock';
import { dependsOnWidth, drawDiagram } from './mermaid';
import { passOnWheel } from './pass-on-wheel';

const TEXT = {
  en: {
    loading: 'Loading the diagram...',
    failed: 'This Mermaid diagram cannot be drawn:',
    failedSilently: 'This Mermaid diagram cannot be drawn',
    maximize: 'Maximize',
  },
  zh: {
    loading: 'Mermaid 图表加载中...',
    failed: 'Mermaid 渲染失败：',
    failedSilently: 'Mermaid 渲染失败',
    maximize: '最大化',
  },
};

/** Left and right of the diagram, in pixels. */
const CARD_PADDING = 64;

interface Drawing {
  svg?: string;
  /** Empty when the library gives no reason. */
  error?: string;
}

/**
 * Renders a Mermaid diagram. Waits until its source has finished streaming, because an incomplete one is a syntax
 * error.
 */
export function MermaidBlock({ code }: { code: string }) {
  const place = useRef<HTMLDivElement>(null);
  const drawing = useDrawing(code, place);
  return (
    <div ref={place}>
      <Diagram code={code} {...drawing} />
    </div>
  );
}

function Diagram({ code, svg, error }: Drawing & { code: string }) {
  const [isExpanded, setIsExpanded] = useState(false);
  const language = useLanguage();
  const text = TEXT[language];
  // Only with another drawing: each streamed word renders anew, and would take back what a person has scrolled.
  const startInMiddle = useCallback(
    (box: HTMLElement | null) => {
      if (box && svg?.includes('mermaid-mindmap')) box.scrollLeft = (box.scrollWidth - box.clientWidth) / 2;
      return passOnWheel(box);
    },
    [svg],
  );
  if (error !== undefined)
    return (
      <FailureBox title={text.failed} message={describeFailure(error, language) || text.failedSilently} />
    );
  if (!svg) return <LoadingBlock text={text.loading} />;
  return (
    <div className="content-card relative my-4">
      <IconButton
        label={text.maximize}
        className="absolute top-2 right-2 bg-popover"
        onClick={() => setIsExpanded(true)}
      >
        <Maximize2 />
      </IconButton>
      {/* The padding at the right keeps the diagram clear of the button. */}
      <div
        ref={startInMiddle}
        role="figure"
        aria-label={nameDiagram(code, language)}
        className="diagram max-h-105 overflow-auto p-4 pr-12"
        dangerouslySetInnerHTML={{ __html: svg }}
      />
      {isExpanded && <DiagramViewer svg={svg} onClose={() => setIsExpanded(false)} />}
    </div>
  );
}

/** In pixels; a diagram is drawn anew when the width of its place has changed by more. */
const WIDTH_STEP = 80;

/** The width after a change, or 0. Most diagrams do not depend on it. */
function useChangedWidth(place: RefObject<HTMLElement | null>, isOfUse: boolean): number {
  const [width, setWidth] = useState(0);
  useEffect(() => {
    const element = place.current;
    if (!element || !isOfUse) return;
    let before = element.clientWidth;
    const resizing = new ResizeObserver(() => {
      const { clientWidth } = element; // 0 where it is hidden
      if (clientWidth === 0 || Math.abs(clientWidth - before) < WIDTH_STEP) return;
      before = clientWidth;
      setWidth(clientWidth);
    });
    resizing.observe(element);
    return () => resizing.disconnect();
  }, [place, isOfUse]);
  return width;
}

function useDrawing(code: string, place: RefObject<HTMLElement | null>): Drawing {
  const id = `mermaid_${useId().replaceAll(':', '_')}`;
  const isGrowing = useIsGrowing();
  const theme = useChartTheme();
  const [drawing, setDrawing] = useState<Drawing>({});
  const changedWidth = useChangedWidth(place, dependsOnWidth(code));

  useEffect(() => {
    if (isGrowing) return;
    let current = true;
    const width = changedWidth || (place.current?.clientWidth ?? 0);
    const show = (next: Drawing) => current && setDrawing(next);
    const endDrawing = beginDrawing();
    void drawDiagram(`${id}_${Date.now()}`, code, theme, width - CARD_PADDING)
      .then(
        (svg) => show({ svg }),
        (error) => show({ error: error instanceof Error ? showLetters(error.message) : '' }),
      )
      .finally(endDrawing);
    return () => {
      current = false;
    };
  }, [id, code, theme, isGrowing, place, changedWidth]);
  useEffect(() => () => setDrawing({}), [code, theme, isGrowing]);
  return drawing;
}
