import { memo, useMemo } from 'react';

import type { HilAnswer, ToolCallPart } from '../../../../../shared/types/messages';
import { useSubagentStream } from '../../../hooks/chat/useSubagentStream';
import { parseMaybeDoubleEncodedObject, shownText } from '../../../lib/read-result';
import { AudioPlayerCard } from '../cards/AudioPlayerCard';
import { HilCard } from '../cards/question/HilCard';
import { parseAskUserAnswer, parseAskUserArgs } from '../cards/question/read-question';
import { findSubagentId } from '../cards/subagent/read-subagent';
import { isQuestion } from '../message-parts';
import { getToolCardStatus } from './tool-status';
import { ToolCallCard, type ToolCallCardProps } from './ToolCallCard';

interface ToolCallProps {
  part: ToolCallPart;
  /** Takes the person's answer to a question of the agent. */
  onHilSubmit?: (callId: string, answer: HilAnswer) => Promise<boolean>;
  /** Opens the sidebar with the transcript of a sub-agent. */
  onOpenSubagentSidebar?: (subagentId: string) => void;
  /** The parent already has the inset of the message column. */
  noPadding?: boolean;
}

/** Renders a tool call of a message: a question to the person, an audio player, or a card with its details. */
export const ToolCall = memo(function ToolCall({
  part,
  onHilSubmit,
  onOpenSubagentSidebar,
  noPadding = false,
}: ToolCallProps) {
  const { name, args, callId, result, liveOutput, liveError, startedAt } = part;
  const card: ToolCallCardProps = { callId, name, args, result, status: getToolCardStatus(part), noPadding };
  switch (name) {
    case 'ask_user': {
      if (!isQuestion(part)) return <ToolCallCard {...card} />;
      const question = callId ? parseAskUserArgs(args) : undefined;
      // The arguments are still streaming, or broken: shows a running tool card instead of the question.
      if (!question)
        return <ToolCallCard {...card} status={result ? card.status : 'calling'} result={undefined} />;
      return (
        <HilCard
          callId={callId}
          {...question}
          status={part.status === 'calling' && part.hil !== false ? 'pending' : 'answered'}
          answer={parseAskUserAnswer(result)}
          noPadding={noPadding}
          onSubmit={onHilSubmit}
        />
      );
    }
    case 'text_to_speech':
      return (
        <>
          <ToolCallCard {...card} />
          <SpokenText result={result} noPadding={noPadding} />
        </>
      );
    case 'spawn_subagent':
      return (
        <SubagentCard
          {...card}
          isRunning={part.status === 'calling'}
          onOpenSubagentSidebar={onOpenSubagentSidebar}
        />
      );
    default:
      return <ToolCallCard {...card} {...{ liveOutput, liveError, startedAt }} />;
  }
});

/** Subscribes to the sub-agent stream itself, so that its progress re-renders nothing else. */
function SubagentCard({
  isRunning,
  onOpenSubagentSidebar,
  ...card
}: ToolCallCardProps & { isRunning: boolean }) {
  const progress = useSubagentStream(({ progress }) =>
    isRunning ? progress.get(card.callId ?? '') : undefined,
  );
  const id = useMemo(() => findSubagentId(card.result), [card.result]);
  // Transcripts of sub-agents are only kept in the memory of the window: older ones cannot be opened.
  const isKnown = useSubagentStream(({ subagents }) => subagents.has(progress?.subagentId ?? id));
  return (
    <ToolCallCard
      {...card}
      subagentProgress={progress}
      onOpenSubagentSidebar={isKnown ? onOpenSubagentSidebar : undefined}
    />
  );
}

function SpokenText({ result, noPadding }: Pick<ToolCallCardProps, 'result' | 'noPadding'>) {
  const { success, filePath, fileName, textLength } = useMemo(
    () => parseMaybeDoubleEncodedObject(result) ?? {},
    [result],
  );
  if (success !== true || !filePath) return null;
  return (
    <AudioPlayerCard
      filePath={shownText(filePath)}
      fileName={shownText(fileName)}
      textLength={typeof textLength === 'number' ? textLength : undefined}
      noPadding={noPadding}
    />
  );
}
