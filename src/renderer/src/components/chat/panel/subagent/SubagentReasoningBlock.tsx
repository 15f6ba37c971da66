/*
 * Shows reasoning text under a trigger that can be opened and closed. The closed trigger carries a
 * short preview, which turns invisible on opening but keeps its space, so the spinner beside it
 * does not move. The full text is rendered as Markdown in the content below, and the caller
 * decides through a flag whether it counts as still streaming.
 */
import { Brain, ChevronRight } from 'lucide-react';
import { Collapsible } from 'radix-ui';

import { shorten } from '../../../../../../shared/cut-text';
import { useText } from '../../../../lib/language';
import { MarkdownRenderer } from '../../../reading/markdown/MarkdownRenderer';
import { Spinner } from '../../../ui/EmptyState';
import { SUBAGENT_TEXT } from '../../cards/subagent/subagent-texts';

const PREVIEW_CHARS = 60;

/** Reasoning of a sub-agent, collapsed by default. */
export const SubagentReasoningBlock = ({ text, streaming }: { text: string; streaming: boolean }) => (
  <Collapsible.Root className="text-xs">
    <Collapsible.Trigger className="group flex w-full items-center gap-1.5 rounded-sm py-1 text-left text-muted-foreground">
      <ChevronRight className="size-3.5 shrink-0 text-faint transition-transform duration-base group-data-[state=open]:rotate-90" />
      <Brain className="size-3.5 shrink-0" />
      <Thinking />
      <span className="min-w-0 flex-1 truncate text-faint group-data-[state=open]:invisible">
        {shorten(text, PREVIEW_CHARS)}
      </span>
      {streaming && <Spinner className="size-3.5" />}
    </Collapsible.Trigger>
    <Collapsible.Content className="ml-1.5 overflow-hidden border-l pl-3.5 data-[state=closed]:animate-fold data-[state=open]:animate-unfold">
      <MarkdownRenderer content={text} isStreaming={streaming} density="compact" noPadding />
    </Collapsible.Content>
  </Collapsible.Root>
);

/**
 * A component of its own, so that the hook for the language has a place to run and the block
 * itself needs no function body.
 */
const Thinking = () => useText(SUBAGENT_TEXT).thinking;
