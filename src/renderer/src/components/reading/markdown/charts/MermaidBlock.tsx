/*
 * Turns Mermaid source into a card with its SVG, or shows a failure box or a loading card when
 * there is no drawing. The hook at the end runs drawDiagram in an effect and keeps the outcome as
 * state, from which the component chooses what to show. The theme and the colors in the source
 * decide between a dark drawing and one on light paper. The enlarged viewer gets the same SVG and
 * class as the card.
 */
import { Maximize2 } from 'lucide-react';
import { useCallback, useEffect, useId, useState } from 'react';

import { describeFailure } from '../../../../../../shared/describe-failure';
import { useChartTheme } from '../../../../hooks/useChartTheme';
import { classNames } from '../../../../lib/class-names';
import { useLanguage } from '../../../../lib/language';
import { IconButton } from '../../../ui/Button';
import { FailureBox } from '../../../ui/PartErrorBoundary';
import { useIsGrowing } from '../growing';
import { nameDiagram } from './chart-names';
import { DiagramViewer } from './DiagramViewer';
import { LoadingBlock } from './LoadingBlock';
import { drawDiagram, hasOwnColors } from './mermaid';
import { passOnWheel } from './pass-on-wheel';

const TEXT = {
  en: {
    loading: 'Loading the diagram...',
    failed: 'This Mermaid diagram cannot be drawn:',
    failedSilently: 'This Mermaid diagram cannot be drawn',
    hint: 'Ask the AI to write it again, and send it this message.',
    maximize: 'Maximize',
  },
  zh: {
    loading: 'Mermaid 图表加载中...',
    failed: 'Mermaid 渲染失败：',
    failedSilently: 'Mermaid 渲染失败',
    hint: '请让 AI 重新生成，并把此信息发给它。',
    maximize: '最大化',
  },
};

/**
 * With neither field set, the drawing is still awaited. A finished attempt sets just one of them.
 */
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
  const { isDark } = useChartTheme();
  // In a dark window a diagram with its own colors gets this class, and the line below then asks
  // for a light drawing. The two belong together: a dark drawing would not suit the light ground.
  const paper = isDark && hasOwnColors(code) ? 'on-paper' : '';
  const { svg, error } = useDrawing(code, isDark && !paper);
  const [isExpanded, setIsExpanded] = useState(false);
  const language = useLanguage();
  const text = TEXT[language];
  // Only with another drawing: each streamed word renders anew, and would take back what a person has scrolled.
  const startAtFirstNode = useCallback(
    (box: HTMLElement | null) => {
      // Both rectangles are measured from the window, so the box's own left edge is subtracted. A
      // node at 500 that is 100 wide, in a box at 50 that is 400 wide, gives 500 + 50 - 50 - 200 =
      // 300, which centers the node.
      const node = svg && box?.querySelector('.node, .mindmap-node')?.getBoundingClientRect();
      if (box && node)
        box.scrollLeft = node.left + node.width / 2 - box.getBoundingClientRect().left - box.clientWidth / 2;
      return passOnWheel(box);
    },
    [svg],
  );
  // Compared with undefined, because a failure without a reason is an empty text and would
  // otherwise look like a drawing still under way.
  if (error !== undefined)
    return (
      <FailureBox
        title={text.failed}
        message={describeFailure(error, language) || text.failedSilently}
        hint={text.hint}
      />
    );
  if (!svg) return <LoadingBlock text={text.loading} />;
  return (
    <div className={classNames('content-card relative my-4', paper)}>
      <IconButton
        label={text.maximize}
        className="absolute top-2 right-2 bg-popover"
        onClick={() => setIsExpanded(true)}
      >
        <Maximize2 />
      </IconButton>
      {/* The margin at the right keeps the diagram clear of the button. */}
      <div
        ref={startAtFirstNode}
        role="figure"
        aria-label={nameDiagram(code, language)}
        className="diagram mr-11 max-h-105 overflow-auto py-4 pl-4"
        dangerouslySetInnerHTML={{ __html: svg }}
      />
      {isExpanded && <DiagramViewer svg={svg} className={paper} onClose={() => setIsExpanded(false)} />}
    </div>
  );
}

function useDrawing(code: string, isDark: boolean): Drawing {
  // Colons from useId have a meaning of their own in CSS selectors, so they are replaced. The time
  // added below tells repeated drawings of one block apart.
  const id = `mermaid_${useId().replaceAll(':', '_')}`;
  const isGrowing = useIsGrowing();
  const [drawing, setDrawing] = useState<Drawing>({});

  useEffect(() => {
    // Since isGrowing is a dependency, the effect runs again and draws once the source is
    // complete.
    if (isGrowing) return;
    // Each run has its own flag. A result that arrives after the cleanup is dropped, so a slow
    // earlier drawing cannot replace a newer one.
    let current = true;
    const show = (next: Drawing) => current && setDrawing(next);
    void drawDiagram(`${id}_${Date.now()}`, code, isDark).then(
      (svg) => show({ svg }),
      (error) => show({ error: error instanceof Error ? error.message : '' }),
    );
    // Emptying the state brings back the loading card, so that the old drawing or error does not
    // stand in for the changed source.
    return () => {
      current = false;
      setDrawing({});
    };
  }, [id, code, isDark, isGrowing]);
  return drawing;
}
