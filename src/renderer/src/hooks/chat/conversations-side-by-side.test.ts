/*
 * Drives the chat operations against a played bridge: a test stores conversations in it, lets runs
 * say pieces, end or fail, and fires events as another sender would. Most checks compare the
 * status and texts of the conversation on screen, and some also what the bridge has stored, since
 * the two may differ while an answer runs. The open conversations live outside the tests and are
 * shared by them, so the setup's cleanup closes them again. Sends are mostly not awaited, because
 * the test itself has to play the answer that follows.
 */
import { beforeEach, expect, test, vi } from 'vitest';

import { later, playBridge, textOf } from '../../../../../tests/support/window/played-bridge';
import type { Conversation } from '../../../../shared/types/conversations';
import { AIService } from '../../services/AIService';
import { createChatOperations } from './chat-operations';
import { closeConversation, getConversation, getMessages, getShownId } from './open-conversations';
import { followQueuedSend } from './send-message';
import { followSessionEvents } from './session-events';
import { leaveConversation } from './switch-conversation';
import { deleteConversation, renameConversation, useConversationList } from './useConversationList';

let bridge: ReturnType<typeof playBridge>;
let chat: ReturnType<typeof createChatOperations>;

/**
 * A timer runs after the promise callbacks that are already queued, so chains of resolved promises
 * have finished by then. It does not wait for longer timers or for a promise that a test still
 * holds back.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));
/**
 * With no conversation on screen the status counts as 'ready', so a test can compare the empty
 * screen in the same way.
 */
const shown = () => ({ status: statusOf(getShownId()), texts: getMessages().map(textOf) });
const statusOf = (id: string | null) => (id === null ? 'ready' : getConversation(id)?.status);

// Vitest runs the returned function after each test. Without it the event listeners would pile up,
// and the next test would find the messages and statuses that this one left in 'a' and 'b'.
beforeEach(() => {
  bridge = playBridge();
  chat = createChatOperations(new AIService({ providerId: 'p', modelId: 'm' }), () => {});
  const stopFollowing = followSessionEvents(() => {});
  bridge.store('a', 'One', 'Two');
  bridge.store('b', 'Eins', 'Zwei');
  return () => {
    stopFollowing();
    leaveConversation();
    for (const id of ['a', 'b']) closeConversation(id);
  };
});

test('two answers grow side by side, and the end of one changes nothing for the other', async () => {
  await chat.switchConversation('a');
  // Not awaited, so that the pieces of the answer can be played while the send is still under way.
  void chat.sendMessage('Ask a');
  bridge.runOf('a').say('Answer ');
  await chat.switchConversation('b');
  void chat.sendMessage('Ask b');
  // From here on 'b' is on screen, so the rest of the answer to 'a' arrives for a conversation in
  // the background.
  bridge.runOf('a').say('of a');
  bridge.runOf('a').end();
  // The empty last text is the place of the answer to 'Ask b'. Nothing has been said in that run,
  // hence 'submitted', although the run of 'a' has already ended.
  expect(shown()).toEqual({ status: 'submitted', texts: ['Eins', 'Zwei', 'Ask b', ''] });

  bridge.runOf('b').say('Answer of b');
  bridge.runOf('b').end();
  await settled();
  expect(shown()).toEqual({ status: 'ready', texts: ['Eins', 'Zwei', 'Ask b', 'Answer of b'] });
  expect(bridge.textsOf('b')).toEqual(['Eins', 'Zwei', 'Ask b', 'Answer of b']);
  // Both pieces are there, the one said on screen and the one said off screen: 'Answer ' and 'of
  // a'.
  expect(bridge.textsOf('a')).toEqual(['One', 'Two', 'Ask a', 'Answer of a']);
});

// The empty case covers a run that has not said a word when the person returns: the status must
// still be 'submitted', and 'streaming' only once a piece has come.
test.each(['', 'Half'])('whoever comes back to a running answer after "%s" sees it go on', async (half) => {
  await chat.switchConversation('a');
  void chat.sendMessage('Ask');
  if (half) bridge.runOf('a').say(half);
  await chat.switchConversation('b');
  await chat.switchConversation('a');
  expect(shown()).toEqual({ status: half ? 'streaming' : 'submitted', texts: ['One', 'Two', 'Ask', half] });

  bridge.runOf('a').say(' and whole');
  // The new piece is added to what was there before the switch: 'Half' becomes 'Half and whole'.
  expect(shown()).toEqual({ status: 'streaming', texts: ['One', 'Two', 'Ask', `${half} and whole`] });
  bridge.runOf('a').end();
  await settled();
  expect(shown().status).toBe('ready');
});

// The first conversation asked for is the last one to be read, so taking whichever read finishes
// last would show the wrong one.
test('of several conversations opened at once, the last one wins, on screen and in the engine', async () => {
  const slow = later<void>();
  const small = bridge.store('b', 'Eins');
  const large = slow.promise.then(() => bridge.store('a', 'One'));
  bridge.play({ conversationGet: async (id) => (id === 'a' ? large : small) });
  // Both openings start before either has been read; 'a' cannot go on until the promise below is
  // resolved.
  const opening = [chat.switchConversation('a'), chat.switchConversation('b')];
  slow.resolve();
  await Promise.all(opening);
  expect(shown().texts).toEqual(['Eins']);
  // The engine is told of 'b' alone. Loading 'a' as well would leave the engine and the screen
  // with different conversations.
  expect(bridge.callsOf('sessionLoad')).toEqual([['b', true]]);
});

test('of a long conversation the end comes first, and the rest without disturbing what goes on', async () => {
  const texts = Array.from({ length: 120 }, (_, index) => `${index}`);
  const whole = later<Conversation>();
  const stored = bridge.store('long', ...texts);
  const end = { ...stored, messages: stored.messages.slice(-50) };
  // A read that asks for the newest 50 messages is answered at once, while a read of the whole
  // conversation waits until the test resolves it.
  bridge.play({ conversationGet: async (_, newest) => (newest === 50 ? end : whole.promise) });
  const opening = chat.switchConversation('long');
  await settled();
  // 120 messages less the newest 50 leaves 70, so the texts '70' to '119' are on screen first.
  expect(shown().texts).toEqual(texts.slice(70));

  // Sent between the two reads, so the whole conversation arrives when two more messages are
  // already on screen.
  void chat.sendMessage('And now?');
  whole.resolve({ ...stored });
  await opening;
  // The 70 older messages are put in front, and the new message and its empty answer stay at the
  // end: 122 texts in all.
  expect(shown().texts).toEqual([...texts, 'And now?', '']);
});

test('a late reload never reaches a conversation that has gone on or left the screen', async () => {
  await chat.switchConversation('a');
  const stored = later<Conversation>();
  bridge.play({ conversationGet: () => stored.promise });
  const message = { id: 'live', role: 'assistant' as const, parts: [], createdAt: 0 };
  // A finished answer from elsewhere makes the chat read the conversation again, and that read now
  // hangs on the promise above.
  bridge.fire('onConversationSnapshotUpdate', { sessionId: 'a', message, status: 'done' });
  void chat.sendMessage('A message from the queue');
  // The read is answered after the new message was sent. Taking over its single text 'Late' would
  // wipe out the message and the place of its answer.
  stored.resolve(bridge.store('a', 'Late'));
  await settled();
  expect(shown().texts).toEqual(['One', 'Two', 'A message from the queue', '']);
});

// The screen is ready as soon as the person stops, but the run ends later. These are two moments,
// and a message can be sent between them.
test('after a stop the next message waits for the end of the old answer, and gets its own', async () => {
  await chat.switchConversation('a');
  void chat.sendMessage('First');
  bridge.runOf('a').say('Once upon');
  chat.stopGeneration();
  expect(shown().status).toBe('ready');
  void chat.sendMessage('Second');

  // This is still the first run, as 'Second' has to wait for its end. What it says after the stop
  // belongs to the first answer.
  bridge.runOf('a').say(' a time');
  bridge.runOf('a').end();
  await settled();
  expect(shown()).toEqual({
    status: 'submitted',
    texts: ['One', 'Two', 'First', 'Once upon a time', 'Second', ''],
  });
  // The old run has ended, so these words come from the run of 'Second' and must not be added to
  // 'Once upon a time'.
  bridge.runOf('a').say('At once');
  bridge.runOf('a').end();
  await settled();
  expect(shown().status).toBe('ready');
  expect(bridge.textsOf('a')).toEqual(['One', 'Two', 'First', 'Once upon a time', 'Second', 'At once']);
});

test('a stop is no failure, even before the first word, and it reaches what still waits', async () => {
  await chat.switchConversation('a');
  void chat.sendMessage('First');
  chat.stopGeneration();
  void chat.sendMessage('Second');
  chat.stopGeneration();
  // The end of the first run lets the waiting message go, although the person has stopped that
  // one, too.
  bridge.runOf('a').end();
  await settled();
  // The second stop came before its run existed, so it has to be remembered and passed on when the
  // run begins.
  expect(bridge.runOf('a').isStopped).toBe(true);
  bridge.runOf('a').end();
  await settled();
  // Neither answer said a word. Without a stop that would be a failure; here the empty answers
  // vanish and the status is 'ready'.
  expect(shown()).toEqual({ status: 'ready', texts: ['One', 'Two', 'First', 'Second'] });
  expect(bridge.textsOf('a')).toEqual(['One', 'Two', 'First', 'Second']); // what was typed is kept
});

test('what somebody else is answered meanwhile is neither taken for the own answer nor lost', async () => {
  await chat.switchConversation('a'); // a chat app continues the same conversation at this moment
  void chat.sendMessage('Mine');
  // The same conversation but another answer id: the id is what tells these events from those of
  // the own run.
  const theirs = { sessionId: 'a', assistantMessageId: 'theirs' };
  const message = { id: 'theirs', role: 'assistant' as const, parts: [], createdAt: 0 };
  bridge.fire('onAIStreamChunk', { ...theirs, seq: 1, chunk: 'For them' });
  bridge.fire('onConversationSnapshotUpdate', { sessionId: 'a', message, status: 'done' });
  bridge.fire('onAIStreamDone', theirs);
  bridge.runOf('a').say('For me');
  // While the own run goes on, the other answer stays off the screen, and its end does not end the
  // own one.
  expect(shown()).toEqual({ status: 'streaming', texts: ['One', 'Two', 'Mine', 'For me'] });

  // The other exchange was stored before 'Mine'. It appears on screen at the end of the own run,
  // in its stored order.
  bridge.store('a', 'One', 'Two', 'Theirs', 'For them', 'Mine');
  bridge.runOf('a').end();
  await settled();
  expect(shown()).toEqual({ status: 'ready', texts: ['One', 'Two', 'Theirs', 'For them', 'Mine', 'For me'] });
});

test('a failure off screen is there when the person comes back', async () => {
  await chat.switchConversation('a');
  void chat.sendMessage('Ask');
  await chat.switchConversation('b');
  // The failure reaches 'a' while 'b' is on screen, so 'b' must keep its status and its texts.
  bridge.runOf('a').fail({ category: 'rate_limit', message: 'Too fast', hint: '', raw: '429' });
  await settled();
  expect(shown()).toEqual({ status: 'ready', texts: ['Eins', 'Zwei'] });
  await chat.switchConversation('a');
  expect(shown()).toEqual({ status: 'error', texts: ['One', 'Two', 'Ask', 'Too fast'] });
  expect(bridge.textsOf('a')).toEqual(['One', 'Two', 'Ask']); // the error card is not stored

  // Leaving without opening another conversation must not lose the error either, although it is
  // stored nowhere.
  leaveConversation(); // for the settings
  await chat.switchConversation('a');
  expect(shown()).toEqual({ status: 'error', texts: ['One', 'Two', 'Ask', 'Too fast'] });
  leaveConversation();
  // The stored conversation has gone on since the failure, so its newer messages take the end of
  // the list instead of the old error.
  bridge.store('a', 'One', 'Two', 'Ask', 'Half', 'From a chat app', 'Answer');
  await chat.switchConversation('a');
  expect(shown().texts.slice(-2)).toEqual(['From a chat app', 'Answer']);
});

test('a request that is refused tells of its failure once', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  bridge.play({ aiStreamChat: () => Promise.reject(new Error('No skills folder')) });
  await chat.switchConversation('a');
  // Two steps are awaited: the send itself, then the end of its answer. The failure has been dealt
  // with after the second.
  await (
    await chat.sendMessage('Ask')
  )?.answered;
  expect(shown()).toEqual({ status: 'error', texts: ['One', 'Two', 'Ask', 'AI 服务暂时不可用'] });
  // One failure could be reported both by the refused request and by the answer that waits for it;
  // one entry is expected.
  expect(logged).toHaveBeenCalledOnce();
  logged.mockRestore();
});

test('a text that turns out to have begun with reasoning is shown apart from it', async () => {
  await chat.switchConversation('a');
  void chat.sendMessage('Ask');
  await settled();
  // The closing tag comes in two pieces and without an opening one. What was shown as text until
  // then, 'Hm.', has to become reasoning afterwards, while '<b>' is no such tag and stays text.
  for (const piece of ['Hm.\n</thi', 'nk>\n', '\nHello', ' <b>']) bridge.runOf('a').say(piece);
  expect(getMessages().at(-1)?.parts).toEqual([
    { type: 'reasoning', text: 'Hm.' },
    { type: 'text', text: '\nHello <b>' },
  ]);
  bridge.runOf('a').end();
  await settled();

  void chat.sendMessage('Again');
  await settled();
  // Here the reasoning repeats the answer word for word, and the answer is shown once, as text.
  bridge.fire('onAIStreamReasoning', { ...bridge.runOf('a').next(), chunk: 'Hello' });
  bridge.runOf('a').say('Hello');
  expect(getMessages().at(-1)?.parts).toEqual([{ type: 'text', text: 'Hello' }]);
  bridge.runOf('a').end();
});

test('an answer without a word is told as a failure', async () => {
  await chat.switchConversation('a');
  void chat.sendMessage('Ask');
  // Ended without a piece and without a stop. The person is told of it, where silence would look
  // like a lost answer.
  bridge.runOf('a').end();
  await settled();
  expect(shown()).toEqual({
    status: 'error',
    texts: ['One', 'Two', 'Ask', 'Renderer received empty AI stream'],
  });
});

test('renaming and deleting in mid-answer store no half answers and bring nothing back', async () => {
  await chat.switchConversation('a');
  void chat.sendMessage('Ask');
  bridge.runOf('a').say('Half');
  await renameConversation('a', 'Mine');
  // Renaming stores the title but not the half answer, which the run will store as a whole when it
  // ends.
  expect(bridge.textsOf('a')).toEqual(['One', 'Two', 'Ask']);
  expect(getConversation('a')?.title).toBe('Mine');

  await deleteConversation('a');
  expect(getShownId()).toBeNull();
  // The run outlives its conversation. Its late pieces and its end must not create the
  // conversation again, on screen or in the list.
  bridge.runOf('a').say(' of it');
  bridge.runOf('a').end();
  await settled();
  expect(shown().texts).toEqual([]);
  expect(useConversationList.getState().conversations.map(({ id }) => id)).toEqual(['b']);
});

test('snapshots show the runs that this window did not start, with every turn', async () => {
  await chat.switchConversation('a');
  // A snapshot carries the whole message so far, not just the new piece. The id is 'live' for
  // every turn, so turns cannot be told apart by it.
  const show = (status: 'streaming' | 'done', ...texts: string[]) =>
    bridge.fire('onConversationSnapshotUpdate', {
      sessionId: 'a',
      status,
      message: {
        id: 'live',
        role: 'assistant',
        parts: texts.map((text) =>
          text === 'tool'
            ? { type: 'tool_call', name: 'bash', args: '{}', callId: 'c', status: 'done' }
            : { type: 'text', text },
        ),
        createdAt: 0,
      },
    });
  show('streaming', 'I look');
  show('streaming', 'I look', 'tool');
  show('streaming'); // the next turn has begun, and nothing of it can be shown yet
  // The empty snapshot opens a new answer and leaves the finished turn as it was, with its text
  // and its tool call.
  expect(shown().texts).toEqual(['One', 'Two', 'I look[tool_call]', '']);
  show('streaming', 'Found');
  show('streaming', 'Found it');
  // 'Found it' continues 'Found' and replaces it, but 'More' does not continue 'Found it', so it
  // is shown as an answer of its own.
  show('streaming', 'More'); // for a goal that is not reached yet
  expect(shown()).toEqual({
    status: 'streaming',
    texts: ['One', 'Two', 'I look[tool_call]', 'Found it', 'More'],
  });

  // Stored before the end is announced, because the end makes the chat read the conversation. The
  // stored texts then replace all the turns, and bring the question that no snapshot contained.
  bridge.store('a', 'One', 'Two', 'From afar', 'Found it');
  show('done', 'Found it');
  await settled();
  expect(shown()).toEqual({ status: 'ready', texts: ['One', 'Two', 'From afar', 'Found it'] });
});

test('an answer that ends while its conversation is being opened is shown to its end', async () => {
  const half = { ...bridge.store('a', 'From afar', 'Ha') };
  const whole = bridge.store('a', 'From afar', 'Half and whole');
  const answers = [half, whole];
  // The first read gets the half answer and the second the whole one, as if the answer had been
  // stored in between.
  bridge.play({ conversationGet: async () => answers.shift() ?? null });
  const opening = chat.switchConversation('a');
  const message = { id: 'live', role: 'assistant' as const, parts: [], createdAt: 0 };
  // Fired while the first read is under way. If it were ignored, the screen would stay at 'Ha',
  // since no further event comes.
  bridge.fire('onConversationSnapshotUpdate', { sessionId: 'a', message, status: 'done' });
  await opening;
  expect(shown()).toEqual({ status: 'ready', texts: ['From afar', 'Half and whole'] });
});

test('a queued message that fails while its conversation is closed shows its error there', async () => {
  const item = { id: 'queued', conversationId: 'a', text: 'Ask', toolNames: [], createdAt: 0 };
  // Followed without opening 'a' first, so the failure has to be kept for a conversation that is
  // not on screen.
  const ending = followQueuedSend(new AIService({ providerId: 'p', modelId: 'm' }), {
    item,
    assistantMessageId: 'answer',
  });
  bridge.store('a', 'One', 'Two', 'Ask');
  const error = { category: 'auth' as const, message: 'Wrong key', hint: '', raw: '' };
  bridge.fire('onAIStreamError', { sessionId: 'a', assistantMessageId: 'answer', error });
  // Resolves although the answer failed; the failure is told through the conversation and not
  // through a rejection.
  await ending;
  await chat.switchConversation('a');
  expect(shown()).toEqual({ status: 'error', texts: ['One', 'Two', 'Ask', 'Wrong key'] });
});
