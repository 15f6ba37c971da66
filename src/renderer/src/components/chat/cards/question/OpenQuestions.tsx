import { useShallow } from 'zustand/react/shallow';

import type { HilAnswer } from '../../../../../../shared/types/messages';
import { useShownConversation, useShownId } from '../../../../hooks/chat/open-conversations';
import { findQuestion } from '../../../../hooks/chat/session-events';
import { usePendingConfirmations } from '../confirmation/pending-confirmations';
import { HilCard } from './HilCard';
import { readQuestion } from './read-question';

interface OpenQuestionsProps {
  onAnswer: (callId: string, answer: HilAnswer) => Promise<boolean>;
}

/**
 * Open questions that the conversation on screen does not show itself: those of sub-agents, and of the agents of other
 * conversations. An unseen one would lapse without an answer.
 */
export function OpenQuestions({ onAnswer }: OpenQuestionsProps) {
  const questions = usePendingConfirmations((pending) => pending.questions);
  const shownId = useShownId();
  const unseen = useShownConversation(
    useShallow(({ messages }) =>
      questions.filter(
        ({ callId, conversationId = shownId }) =>
          conversationId !== shownId || !findQuestion(messages, callId),
      ),
    ),
  );
  return unseen.map(({ key, callId, conversationId, ...question }) => (
    <HilCard
      key={key}
      callId={callId}
      conversationId={conversationId}
      {...readQuestion({ ...question })}
      status="pending"
      onSubmit={onAnswer}
    />
  ));
}
