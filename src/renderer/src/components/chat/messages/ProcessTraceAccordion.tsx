/*
 * Folds the steps before an answer under one button that counts the thoughts and the tool calls
 * among them. The caller supplies both the blocks and the function that draws them, so a step
 * looks the same here as outside.
 */
import { Brain, ChevronDown, SquareTerminal } from 'lucide-react';
import { type ReactNode, useState } from 'react';

import { useText } from '../../../lib/language';
import { countTrace, type MessageBlock } from '../message-parts';
import { FoldingBody } from './FoldingBody';

const TEXT = {
  en: { thinking: 'Thinking', tools: 'Tools' },
  zh: { thinking: '思考', tools: '工具' },
};

interface ProcessTraceAccordionProps {
  blocks: MessageBlock[];
  /**
   * Called with noPadding true, because the accordion already has the inset of the message column.
   */
  renderBlock: (block: MessageBlock, options: { noPadding: boolean }) => ReactNode;
}

/** Collapsible trace of the thinking and the tool calls before an answer. */
export function ProcessTraceAccordion({ blocks, renderBlock }: ProcessTraceAccordionProps) {
  const [isOpen, setIsOpen] = useState(false);
  // A count of zero leaves out its label, and the bar appears only between two labels, as in
  // "Thinking × 1|Tools × 1".
  const { reasoning, tools } = countTrace(blocks);
  const text = useText(TEXT);
  return (
    <div className="reading-inset my-2">
      <section className="trace" data-open={isOpen || undefined}>
        <button type="button" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
          {reasoning > 0 && (
            <span>
              <Brain />
              {`${text.thinking} × ${reasoning}`}
            </span>
          )}
          {reasoning > 0 && tools > 0 && <i>|</i>}
          {tools > 0 && (
            <span>
              <SquareTerminal />
              {`${text.tools} × ${tools}`}
            </span>
          )}
          <ChevronDown />
        </button>
        <FoldingBody isOpen={isOpen}>
          <div className="trace-steps">{blocks.map((block) => renderBlock(block, { noPadding: true }))}</div>
        </FoldingBody>
      </section>
    </div>
  );
}
