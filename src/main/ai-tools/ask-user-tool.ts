/*
 * Puts a question from the model before the person and keeps the tool call open until
 * waitForAnswer yields a result. The model is shown PARAMETERS, but calls are accepted in the
 * looser ACCEPTED, so asOption brings each choice into one form before the request goes to the
 * window. The call's id goes both into the request and to the wait, which ties an answer to its
 * question.
 */
import { Type } from 'typebox';

import type { EventSink } from '../../platform/desktop/types';
import { FAILURES, errorOf } from '../../shared/failures';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { HilAnswer, HilOption } from '../../shared/types/messages';
import { type PendingAnswers, waitForAnswer } from '../ipc/wait-for-answer';
import { defineTool, textEnum } from './define-tool';

const ANSWER_TIMEOUT_MS = 60_000;

const PARAMETERS = Type.Object({
  type: textEnum(['single_choice', 'multi_choice', 'confirm', 'text_input']),
  title: Type.String({ minLength: 1, description: 'The question/title to display to the user' }),
  description: Type.Optional(
    Type.String({ description: 'Additional context or description for the question' }),
  ),
  options: Type.Optional(
    Type.Array(
      Type.Object({
        label: Type.String(),
        value: Type.String(),
        description: Type.Optional(Type.String()),
      }),
      { description: 'Options for choice types' },
    ),
  ),
  allow_custom: Type.Optional(Type.Boolean({ description: 'Allow custom input for choice types' })),
  placeholder: Type.Optional(
    Type.String({ description: 'Placeholder text for text input or custom option' }),
  ),
});

/**
 * Takes `value` out of the option's fields so that ACCEPTED can add it again as optional; the
 * other fields keep the same schema in both.
 */
const { value, ...describedBy } = PARAMETERS.properties.options.items.properties;

/** Models often write the choices as plain texts, or leave out a value that would be the same as the label. */
const ACCEPTED = Type.Object({
  ...PARAMETERS.properties,
  options: Type.Optional(
    Type.Array(Type.Union([Type.String(), Type.Object({ ...describedBy, value: Type.Optional(value) })])),
  ),
});

const asOption = (option: string | { label: string; value?: string }): HilOption => {
  const { label, ...more } = typeof option === 'string' ? { label: option } : option;
  // The default stands before the spread, so a given value wins: "Yes" becomes label "Yes" and
  // value "Yes", while label "Yes" with value "y" keeps "y".
  return { label, value: label, ...more };
};

/** Shows the model's question in the window and waits for the answer. */
export const createAskUserTool = (
  window: EventSink,
  pendingHilResponses: PendingAnswers<HilAnswer | null>,
  conversationId?: string,
) =>
  defineTool({
    name: 'ask_user',
    label: 'Ask User',
    description:
      'Ask the user a question and wait for their response. Use for clarifications, confirmations, or choices.',
    parameters: PARAMETERS,
    accepts: ACCEPTED,
    isHarmless: () => true,
    async run({ options, ...question }, signal, callId) {
      // Stays undefined without options, and spreading it then adds no `options` key to the
      // request.
      const choices = options && { options: options.map(asOption) };
      if (!pendingHilResponses) throw errorOf(FAILURES.nobodyToAnswer);
      const ask = (askedAt?: number) => {
        const request = { callId, conversationId, askedAt, ...question, ...choices };
        // With the window gone nothing is sent, and `ask` doesn't report that to its caller.
        if (!window.isDestroyed()) window.send(IPC_CHANNELS.AI_HIL_REQUEST, request);
      };
      const answer = await waitForAnswer(pendingHilResponses, callId, {
        ask,
        timeoutMs: ANSWER_TIMEOUT_MS,
        signal,
      });
      // Only undefined counts as no answer; a null would be passed on as the text "null".
      return answer === undefined ? { timeout: true, message: '用户未响应' } : JSON.stringify(answer);
    },
  });
