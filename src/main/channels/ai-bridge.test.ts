/*
 * Drives `AIBridge` with fake platform callbacks and a responder given by each test, then compares
 * what was sent and which reactions were set. `prepare` builds the bridge around arrays that its
 * callbacks fill. Tests with several messages in flight hold back the responder's promises and
 * settle them by hand, so the order of those calls decides what is proved.
 */
import { expect, test, vi } from 'vitest';

import { AIBridge, type AIBridgeOptions, AnswerInterrupted, type ResponderInput } from './ai-bridge';
import { getChoiceOptions, takeChoiceOptions } from './choice-registry';
import type { InboundMessage, OutboundMessage } from './types';

/**
 * Gives each message an id of its own unless a test sets one, or the bridge would drop it as a
 * repetition.
 */
let count = 0;
const message = (text: string, more: Partial<InboundMessage> = {}): InboundMessage => ({
  platform: 'telegram',
  chatId: 'c',
  userId: 'u',
  messageId: String(++count),
  timestamp: 0,
  text,
  ...more,
});

/**
 * `more` is spread last, so a test can replace a default callback; the matching array then stays
 * empty.
 */
function prepare(
  respond: (input: ResponderInput, onDelta: (delta: string) => void) => string | Promise<string>,
  more: Partial<AIBridgeOptions> = {},
) {
  const sent: OutboundMessage[] = [];
  const reactions: string[] = [];
  const bridge = new AIBridge({
    responderFactory: () => ({ respond: async (input, onDelta) => respond(input, onDelta) }),
    send: async (_, outbound) => void sent.push(outbound),
    react: async (_, { messageId }, reaction) => void reactions.push(`${messageId} ${reaction}`),
    ...more,
  });
  return { bridge, sent, reactions, texts: () => sent.map(({ text }) => text) };
}

test('a repeated delivery is answered once, and the same number in another chat is another message', async () => {
  const { bridge, texts } = prepare(({ text }) => text);
  const first = message('a', { messageId: '42' });
  // The key is stored before anything is awaited, so the second call is dropped though the first
  // has no answer yet.
  await Promise.all([bridge.handleInbound(first), bridge.handleInbound(first)]);
  await bridge.handleInbound(message('b', { messageId: '42', chatId: 'd' }));
  expect(texts()).toEqual(['a', 'b']);
});

test('the choices of a reply become buttons that remember them', async () => {
  const reply = '请选择：\n<mg-choices>\n- 甲\n- 乙\n</mg-choices>';
  const sent: OutboundMessage[] = [];
  // The id that `send` resolves with is the key under which the choices are remembered.
  const { bridge } = prepare(() => reply, { send: async (_, outbound) => (sent.push(outbound), 'msg-88') });
  const inbound = message('?', { threadId: '9' });
  await bridge.handleInbound(inbound);
  expect(sent).toEqual([
    {
      chatId: 'c',
      text: '请选择：',
      format: 'markdown',
      messageThreadId: '9',
      inbound,
      replyToMessageId: inbound.messageId,
      inlineKeyboard: {
        inline_keyboard: [
          [
            {
              text: '甲',
              callback_data: 'mg:c:0',
            },
          ],
          [
            {
              text: '乙',
              callback_data: 'mg:c:1',
            },
          ],
        ],
      },
    },
  ]);
  expect(getChoiceOptions('msg-88')).toEqual(['甲', '乙']);
  expect([takeChoiceOptions('msg-88', 'c'), takeChoiceOptions('msg-88')]).toEqual([['甲', '乙'], undefined]);
});

test('a message that gets no text is not marked as done', async () => {
  const { bridge, texts, reactions } = prepare(({ text }) => text);
  const replies = ['', ' \n', '<mg-choices>\n</mg-choices>'];
  for (const [index, text] of replies.entries()) {
    await bridge.handleInbound(message(text, { messageId: `m${index}` }));
  }
  // Blank replies still reach `send`, as an empty text, but `deliver` resolves with false, so no
  // "done" follows.
  expect([texts(), reactions]).toEqual([
    ['', '', ''],
    ['m0 working', 'm1 working', 'm2 working'],
  ]);
});

test('one conversation is answered in order; another does not wait, and who lost access gets nothing', async () => {
  const waiting: (() => void)[] = [];
  const refused = new Set<string>();
  const { bridge, texts, reactions } = prepare(
    ({ text }) => new Promise((resolve) => waiting.push(() => resolve(text))),
    { admits: ({ userId }) => !refused.has(userId) },
  );
  const slow = bridge.handleInbound(message('1', { messageId: 's1' }));
  const next = bridge.handleInbound(message('2', { messageId: 's2' }));
  const gone = bridge.handleInbound(message('3', { messageId: 's3', userId: 'eve' }));
  const other = bridge.handleInbound(message('other', { chatId: 'd', messageId: 'o' }));
  // s3 is already queued, but access is checked at its turn, so the responder is not called for
  // it.
  refused.add('eve');
  // Only the heads of the two queues have begun: index 0 is s1, index 1 is `other`. s2 adds index
  // 2 once s1 is finished.
  await vi.waitFor(() => expect(waiting).toHaveLength(2));
  waiting[1]?.();
  await other;
  waiting[0]?.();
  await slow;
  waiting[2]?.();
  await Promise.all([next, gone]);
  expect(texts()).toEqual(['other', '1', '2']);
  expect(reactions).not.toContain('s3 done');
});

test('an answer is not sent to somebody who loses access while it is written', async () => {
  let isAdmitted = true;
  const { bridge, texts, reactions } = prepare(
    ({ text }) => {
      // Access ends after the check before the answer, so only the one in `deliver` can stop the
      // sending.
      isAdmitted = false;
      if (text === 'cut') throw new AnswerInterrupted('Half of the diary');
      return 'The diary';
    },
    { admits: () => isAdmitted },
  );
  await bridge.handleInbound(message('whole', { messageId: 'a' }));
  // Otherwise the second message would be stopped before the responder throws.
  isAdmitted = true;
  await bridge.handleInbound(message('cut', { messageId: 'b' }));
  expect([texts(), reactions]).toEqual([[], ['a working', 'b working']]);
});

test('no "done" without a whole answer', async () => {
  const { bridge, texts, reactions } = prepare(({ text }) => {
    throw text === 'cut' ? new AnswerInterrupted('Half. Interrupted.') : new Error('no conversation');
  });
  await bridge.handleInbound(message('cut', { messageId: 'a' }));
  // Only `AnswerInterrupted` is turned into a reply; another error passes through to the caller.
  await expect(bridge.handleInbound(message('x', { messageId: 'b' }))).rejects.toThrow('no conversation');
  expect([texts(), reactions]).toEqual([['Half. Interrupted.'], ['a working', 'b working']]);
});

test('a chat shows one typing indicator, as long as one of its messages waits', async () => {
  vi.useFakeTimers();
  const typing = vi.fn(async () => {});
  const answers: ((text: string) => void)[] = [];
  const { bridge } = prepare(() => new Promise((resolve) => answers.push(resolve)), { typing });
  const both = [bridge.handleInbound(message('1')), bridge.handleInbound(message('2'))];
  await vi.advanceTimersByTimeAsync(8000);
  // One call at once, then one each at 4000 and 8000 ms; a timer per message would give 6.
  expect(typing).toHaveBeenCalledTimes(3);
  answers[0]?.('');
  await both[0];
  await vi.advanceTimersByTimeAsync(4000);
  answers[1]?.('');
  await both[1];
  // One message still waited after the first answer, so the interval made a fourth call; the
  // second answer clears it.
  expect([typing.mock.calls.length, vi.getTimerCount()]).toEqual([4, 0]);
  vi.useRealTimers();
});

test('a streamed answer edits the message that it has sent', async () => {
  const log: string[] = [];
  const { bridge } = prepare(
    async (_, onDelta) => {
      onDelta('hel');
      await new Promise((resolve) => setTimeout(resolve, 10));
      // Comes about 10 ms after the first frame, below `MIN_FLUSH_MS`, so only the last frame
      // shows it.
      onDelta('lo');
      return 'hello';
    },
    {
      replyMode: 'stream',
      send: async (_, { text }) => (log.push(`send ${text}`), 'm1'),
      editMessage: async (_, { messageId }, { text }, isLast) => {
        log.push(`edit ${messageId} ${text} ${isLast}`);
        // An id means that the edit worked; without one the bridge would send the text as a new
        // message.
        return messageId;
      },
    },
  );
  await bridge.handleInbound(message('?'));
  expect(log).toEqual(['send hel', 'edit m1 hello true']);
});
