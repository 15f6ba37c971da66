import { Maximize2 } from 'lucide-react';
import { useEffect, useId, useState } from 'react';

import { describeFailure } from '../../../../../../shared/describe-failure';
import { useLanguage } from '../../../../lib/language';
import { useDarkMode } from '../../../../lib/page-look';
import { IconButton } from '../../../ui/Button';
import { FailureBox } from '../../../ui/PartErrorBoundary';
import { useIsGrowing } from '../growing';
import { nameDiagram } from './chart-names';
import { DiagramViewer } from './DiagramViewer';
import { LoadingBlock } from './LoadingBlock';
import { ensureMermaidInitialized } from './mermaid';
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
  const { svg, error } = useDrawing(code);
  const [isExpanded, setIsExpanded] = useState(false);
  const language = useLanguage();
  const text = TEXT[language];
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
        ref={passOnWheel}
        role="figure"
        aria-label={nameDiagram(code, language)}
        className="diagram max-h-105 overflow-auto p-4 pr-12"
        dangerouslySetInnerHTML={{ __html: svg }}
      />
      {isExpanded && <DiagramViewer svg={svg} onClose={() => setIsExpanded(false)} />}
    </div>
  );
}

/** For screen readers: an image would hide its words, and its kind has an English name. */
const readable = (head: string): string =>
  head.replace(' role="img"', ' role="group"').replace(/ aria-roledescription="[^"]*"/, '');

function useDrawing(code: string): Drawing {
  const id = `mermaid_${useId().replaceAll(':', '_')}`;
  const isGrowing = useIsGrowing();
  const theme = useDarkMode() ? 'dark' : 'neutral';
  const [drawing, setDrawing] = useState<Drawing>({});

  useEffect(() => {
    if (isGrowing) return;
    let current = true;
    const show = (next: Drawing) => current && setDrawing(next);
    const draw = async () => {
      const mermaid = await ensureMermaidInitialized(theme);
      return mermaid.render(`${id}_${Date.now()}`, code);
    };
    draw().then(
      ({ svg }) => show({ svg: svg.replace(/<svg[^>]*>/, readable) }),
      (error) => show({ error: error instanceof Error ? error.message : '' }),
    );
    return () => {
      current = false;
      setDrawing({});
    };
  }, [id, code, theme, isGrowing]);
  return drawing;
}
