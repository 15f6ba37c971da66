/*
 * Runs `CompactService` against a real session manager in a temporary directory and a local model
 * endpoint that plays scripted replies. A test fills the shared `session`, scripts the endpoint,
 * compacts, and then looks in three places: the context the model would get next, the transcripts
 * the endpoint received, and the events sent to the window. The setup before each test replaces
 * all shared state and marks the conversation as being answered, so a test about stopped work has
 * to release that run itself. Sizes are chosen so that the cut between summarised and kept
 * messages falls at a known place.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, test } from 'vitest';

import { startModelEndpoint, type ModelEndpoint } from '../../../../tests/support/model-endpoint';
import { modelSettings } from '../../../../tests/support/model-settings';
import type { EventSink } from '../../../platform/desktop/types';
import { leaveOutMiddle } from '../../../shared/cut-text';
import type { ModelSetting } from '../../model/model-access';
import { activeChatRuns } from '../../sessions/active-chat-runs';
import { MarigroveSessionManager } from '../../sessions/session-manager';
import { saveModels, saveProviders, setAutoCompactTokenThreshold } from '../../settings/config-store';
import { CompactService } from './compact-service';
import { findNeedlessCompactions } from './opened-history';

const SUMMARISER = /^你是一个对话摘要专家/;

let endpoint: ModelEndpoint;
let session: MarigroveSessionManager;
let events: [channel: string, payload: unknown][];
let service: CompactService;

/**
 * The service sends nothing to a window that reports itself destroyed, so `isDestroyed` has to
 * return false for `events` to fill. Only the first payload of a send is recorded.
 */
const window: EventSink = {
  send: (channel, ...[payload]) => void events.push([channel, payload]),
  sendGrowing: () => {},
  isDestroyed: () => false,
};

beforeEach(async () => {
  endpoint = await startModelEndpoint();
  const { providers, models } = modelSettings({ ...endpoint, url: `${endpoint.url}/` });
  saveProviders(providers);
  saveModels(models);
  setAutoCompactTokenThreshold(100_000);
  session = await MarigroveSessionManager.create(mkdtempSync(join(tmpdir(), 'compact-')));
  // The service asks `activeChatRuns` whether the conversation is being answered. With this entry,
  // work that the cut divides counts as going on; without it, as stopped.
  activeChatRuns.start(session.getSessionId(), { abort() {} }); // most conversations are compacted while the agent works
  events = [];
  // Both arguments are getters, so the service reads `session` at each call and not when it is
  // built.
  service = new CompactService(
    () => window,
    () => session,
  );
});

afterEach(() => endpoint.close());

const LARGE = { providerId: 'played', modelId: 'played-large', contextWindow: 128_000 };
const SMALL = { providerId: 'played', modelId: 'played-small', contextWindow: 32_000 };

/** Appends numbered questions, each with an answer of the given number of tokens. */
function talk(...answers: number[]): void {
  // Five characters times 0.8 makes four characters a token: 20,000 tokens become 16,000 words, or
  // 80,000 characters. Question numbers count on from the messages already there, two to an
  // exchange, so they are whole numbers only while the conversation consists of pairs.
  for (const tokens of answers) {
    session.appendUserMessage(`Question ${session.getMessageCount() / 2}`);
    session.appendAssistantMessage([{ type: 'text', text: 'word '.repeat(tokens * 0.8) }]);
  }
}

/**
 * A summary message shows its summary, any other its content, so one list tells both what was
 * replaced and what was kept.
 */
const contextOf = () =>
  session.buildSessionContext().messages.map(({ summary, content }) => summary ?? content);
const transcripts = () => endpoint.requests.map(({ question }) => question);

test('the older part is replaced by a summary, and the window gets the events', async () => {
  talk(20_000, 20_000, 6000);
  session.appendToolResult('c', 'grep', 'a line');
  endpoint.replyTo(SUMMARISER, 'They talked.');
  // One token decides here. The history is the same in both calls, so the difference comes from
  // the token limit, which lies below the saved threshold of 100,000, and not from having too
  // little to summarise.
  expect(service.shouldAutoCompact(90_908, 'played-large')).toBe(false);
  expect(service.shouldAutoCompact(90_909, 'played-large')).toBe(true);

  const result = await service.compact('Mind the dates');

  // Three exchanges and a tool result are seven entries. The first two exchanges, four entries, go
  // into the summary; the context is then the summary, Question 2, its answer and the tool result.
  expect(result).toEqual({ summary: 'They talked.', entriesCompacted: 4, totalEntries: 7 });
  expect(contextOf()).toHaveLength(4);
  expect(contextOf().slice(0, 2)).toEqual(['They talked.', 'Question 2']);
  const sessionId = session.getSessionId();
  // Reading the file again shows that the compaction was persisted and does not exist in memory
  // alone.
  const reopened = await MarigroveSessionManager.open(session.getSessionFile(), session.getVaultPath());
  expect(reopened.getLatestCompaction()).toEqual(session.getLatestCompaction());
  // The order counts: the result comes before the state "done", and the new token usage last. Its
  // total is the compaction threshold, not the context window of a model.
  expect(events).toEqual([
    ['ai:compact-state', { sessionId, status: 'started' }],
    ['ai:compact-done', { sessionId, ...result }],
    ['ai:compact-state', { sessionId, status: 'done', ...result }],
    ['ai:token-usage', { sessionId, used: expect.any(Number), total: 100_000 }],
  ]);
  expect(endpoint.requests[0]?.body).toMatchObject({
    model: 'played-small',
    temperature: 0.3,
    max_tokens: 4000,
  });
  // The instructions come before the transcript. Of an answer of 80,000 characters, 400 words or
  // 2,000 characters stay at each end, with a note of how much was cut.
  expect(transcripts()[0]).toMatch(
    /^Mind the dates\n\n---\n\n以下是需要压缩的对话：\n\n\[User\]: \[\w+day, [\d-]+\]\nQuestion 0\n\n\[Assistant\]: (word ){400}\.\.\. \[\d+ chars truncated\] \.\.\.(word ){400}\n\n\[User\]: \[\w+day, [\d-]+\]\nQuestion 1/,
  );
});

test.each([
  ['whole', 3000],
  ['without their middles, where they are too long', 9000],
])('the reports of all sub-agents get into the summary, %s', async (_, length) => {
  // The exchange added at the end is what stays in the context, so that the tool result with the
  // reports falls into the summarised part.
  talk(20_000, 20_000);
  session.appendUserMessage('Ask your helpers');
  session.appendAssistantMessage([{ type: 'toolCall', id: 'c', name: 'spawn_subagent', arguments: {} }]);
  const results = ['tea', 'soup', 'rice', 'fish', 'cake'].map((topic) => ({
    output: `First ${topic}.${' word'.repeat(length / 5)} Last ${topic}.`,
  }));
  session.appendToolResult('c', 'spawn_subagent', JSON.stringify({ results }));
  session.appendAssistantMessage([{ type: 'text', text: 'They say much.' }]);
  talk(6000);
  endpoint.replyTo(SUMMARISER, 'They talked.');
  await service.compact();
  // Each report carries a marker at both ends, so a report that is missing, out of order or cut at
  // an end changes this list of ten. The transcripts are joined because the history may be spread
  // over several requests.
  const known = transcripts()
    .join('\n')
    .match(/(?:First|Last) \w+\./g);
  expect(known).toEqual(results.flatMap(({ output }) => output.match(/(?:First|Last) \w+\./g)));
});

test.each([
  ['an empty summary', { text: '  ' }, /no summary/],
  ['a refusal', { status: 500, body: 'busy' }, /^Compact API error: 500 Internal Server Error: busy$/],
])('%s leaves the conversation as it was', async (_name, reply, message) => {
  talk(20_000, 20_000, 6000);
  endpoint.replyTo(SUMMARISER, reply);
  await expect(service.compact()).rejects.toThrow(message);
  // The compaction is appended only after the summary has been written, so a failure leaves all
  // six messages. No `chatModel` is given, hence no second model is tried.
  expect(contextOf()).toHaveLength(6);
  expect(events.at(-1)).toEqual([
    'ai:compact-state',
    { sessionId: session.getSessionId(), status: 'error', error: expect.stringMatching(message) },
  ]);
});

test('aborting a compaction is no failure', async () => {
  talk(20_000, 20_000, 6000);
  endpoint.replyTo(SUMMARISER, { text: 'They', ending: 'silence' });
  const stop = new AbortController();
  const compaction = service.compact(undefined, { signal: stop.signal });
  // Waits until the request is open. An earlier abort would not test the interruption of a summary
  // that is being written.
  await expect.poll(() => endpoint.openRequests).toBe(1);
  stop.abort();
  // The promise still rejects, so the caller learns that nothing was compacted; only the state
  // sent to the window is "stopped" instead of "error".
  await expect(compaction).rejects.toThrow('aborted');
  expect(events.at(-1)).toEqual([
    'ai:compact-state',
    { sessionId: session.getSessionId(), status: 'stopped' },
  ]);
});

test('a model that used all its tokens for reasoning is asked again with a higher limit', async () => {
  talk(20_000, 20_000, 6000);
  // The first request has the limit 4000 and gets reasoning without text, cut off by length. Only
  // a request with another limit gets a summary.
  endpoint.replyTo(SUMMARISER, ({ body }) =>
    body.max_tokens === 4000 ? { reasoning: 'Hm.', text: '', finishReason: 'length' } : 'At last.',
  );
  expect(await service.compact()).toMatchObject({ summary: 'At last.' });
});

test('there is no automatic compaction where it would save too little', async () => {
  talk(5000, 5000, 5000);
  // A million tokens is far over the limit, so the answer depends on the history alone. 15,000
  // tokens are too few, 35,000 are enough, and what remains after the compaction is too few again.
  // Otherwise a context filled by the system prompt would be compacted over and over.
  expect(service.shouldAutoCompact(1_000_000, 'played-large')).toBe(false);
  await expect(service.compact()).rejects.toThrow('对话内容不足');
  talk(20_000);
  expect(service.shouldAutoCompact(1_000_000, 'played-large')).toBe(true);
  await service.compact();
  expect(service.shouldAutoCompact(1_000_000, 'played-large')).toBe(false);
});

test('a conversation that exceeds the context window of the summary model is summarised incrementally', async () => {
  const { models } = modelSettings(endpoint);
  saveModels(models.map((model) => ({ ...model, contextWindow: 8000 })));
  // The reply repeats the digits of the summary so far and adds the numbers of the questions it
  // sees. A question that was lost, sent twice or sent out of order therefore shows in the final
  // string.
  endpoint.replyTo(SUMMARISER, ({ question }) => {
    const said = [...question.matchAll(/Question (\d+)/g)].map(([, number]) => number);
    return question.length > 5000
      ? { status: 400, body: { error: { message: 'prompt is too long' } } } // the real limit is lower
      : `${/so far\]: (.*)/.exec(question)?.[1] ?? ''}${said.join('')}`;
  });
  talk(...Array.from({ length: 8 }, () => 5000));
  // Eight exchanges are numbered 0 to 7. The last one stays in the context, so the summary ends
  // with 6.
  expect(await service.compact()).toMatchObject({ summary: '0123456' });

  // Forgets the earlier requests, so that the check below concerns the second compaction alone.
  // That one adds 7 and 8 to the old summary and does not send Question 6 again.
  endpoint.requests.length = 0;
  talk(5000, 5000);
  expect(await service.compact()).toMatchObject({ summary: '012345678' });
  expect(transcripts().join()).not.toContain('Question 6');
});

test('a person who compacts gets a summary of all that was said, whatever the last one has dropped', async () => {
  talk(20_000, 20_000, 6000);
  endpoint.replyTo(SUMMARISER, ({ question }) =>
    question.startsWith('Mind the dates') ? 'In May.' : 'Once.',
  );
  await service.compact();
  talk(6000);
  // `force` leaves earlier compactions out of the history, so the transcript starts with the first
  // message again and not with "Once.".
  expect(await service.compact('Mind the dates', { force: true })).toMatchObject({ summary: 'In May.' });
  expect(transcripts().at(-1)).toContain('Question 0');
});

test('the last answer stays for the question that waits, and its own long question is quoted in short', async () => {
  talk(20_000);
  const mails = `Make one line of each mail. ${'Dear Ann, thank you. '.repeat(8000)}Name no customer.`;
  session.appendUserMessage(mails);
  // 24,000 characters, about 6,000 tokens. The cut falls between the long question and this
  // answer: the answer stays whole, while the question moves into the summary and is quoted there
  // without its middle.
  const answer = [{ type: 'text', text: 'One line. '.repeat(2400) }];
  session.appendAssistantMessage(answer);
  session.appendUserMessage('Add a date to each line');
  endpoint.replyTo(SUMMARISER, 'They talked.');
  await service.compact();
  const summary = `They talked.\n\n## 用户最近的消息（原文）\n${leaveOutMiddle(mails)}`;
  expect(contextOf()).toEqual([summary, answer, 'Add a date to each line']);
});

test('a single message that exceeds every context window is compacted for the next one, and not for its own answer', async () => {
  session.appendUserMessage('x'.repeat(1_000_000));
  // About 250,000 tokens, but still the question to be answered, so there is nothing before it to
  // give up. Once another question follows, it can be summarised.
  expect(service.canCompact({ afterOverflow: true })).toBe(false);
  session.appendUserMessage('And now?');
  await service.compact(undefined, { afterOverflow: true });
  expect(contextOf()).toEqual([expect.stringContaining('## Goal'), 'And now?']);
});

// `kept` is the number of characters compared at each end. For 400 repeats the instruction has
// 6,440 characters, so two stretches of 6,400 overlap and prove it whole; for 25,000 repeats, some
// 400,000 characters, only 1,980 at each end are checked.
test.each([
  ['unchanged', 400, 6400],
  ['unchanged where it fills a third of the context window', 10_000, 160_000],
  ['without its middle where it nearly fills the context window', 25_000, 1980],
])('the newest question survives the compaction of a long piece of work %s', async (_, repeats, kept) => {
  const instruction = `Sort the letters. ${'Mind the order. '.repeat(repeats)}Never name a customer.`;
  session.appendUserMessage(instruction);
  // Eight results of 28,000 characters are about 56,000 tokens, more than the threshold set below.
  // The cut thus falls inside the work, after the instruction.
  for (let n = 0; n < 8; n++) {
    session.appendAssistantMessage([{ type: 'toolCall', id: `c${n}`, name: 'read', arguments: {} }]);
    session.appendToolResult(`c${n}`, 'read', 'x'.repeat(28_000));
  }
  setAutoCompactTokenThreshold(40_000);
  endpoint.replyTo(SUMMARISER, 'Letters were sorted.');
  await service.compact();
  const summary = String(contextOf()[0]);
  const beginning = `Letters were sorted.\n\n## 用户最近的消息（原文）\n${instruction.slice(0, kept)}`;
  // Comparing booleans keeps a failure from printing hundreds of thousands of characters.
  expect([summary.startsWith(beginning), summary.endsWith(instruction.slice(-kept))]).toEqual([true, true]);

  // By now the instruction lives on only in the quote of the earlier summary. The next summary has
  // to receive it from there.
  session.appendUserMessage('Go on');
  for (let n = 0; n < 4; n++) session.appendAssistantMessage([{ type: 'text', text: 'x'.repeat(40_000) }]);
  await service.compact();
  expect(transcripts().at(-1)?.includes('Never name a customer.')).toBe(true);
});

test('when the summary model fails, the model of the conversation writes the summary', async () => {
  talk(20_000, 20_000, 6000);
  // The service turns to `chatModel` only because it differs from the model that failed; with the
  // same model or none, the error would go to the caller.
  endpoint.replyTo(SUMMARISER, ({ body }) =>
    body.model === 'played-small' ? { status: 401, body: { error: { message: 'Expired' } } } : 'They talked.',
  );
  const chatModel = { providerId: 'played', modelId: 'played-large' };
  expect(await service.compact(undefined, { chatModel })).toMatchObject({ summary: 'They talked.' });
});

test('the transcript holds rules and answers whole, and says what was stopped', async () => {
  // Twelve lines of some 610 characters make over 7,000. They must arrive uncut, unlike the much
  // longer answers of `talk`.
  const rules = Array.from({ length: 12 }, (_, index) => `Rule ${index}: ${'as agreed '.repeat(60)}.`).join(
    '\n',
  );
  const thinking = { type: 'thinking', thinking: 'Hm. '.repeat(2000) };
  session.appendUserMessage(rules);
  session.appendAssistantMessage([thinking, { type: 'text', text: 'Your favourite is the fern.' }]);
  session.appendUserMessage('Empty the drafts');
  // Holds reasoning alone, which transcripts leave out, so "(stopped)" stands in its place. The
  // question after it has no answer at all and gets the same mark.
  session.appendAssistantMessage([thinking], undefined, undefined, 'aborted');
  session.appendUserMessage('Delete the archive'); // the program was killed
  talk(20_000, 20_000, 6000);
  await service.compact();
  const [transcript = ''] = transcripts();
  expect(transcript).toContain(`\n${rules}\n\n[Assistant]: Your favourite is the fern.\n\n`);
  expect(transcript).toContain('Empty the drafts\n\n[Assistant]: (stopped)\n\n');
  expect(transcript).toContain('Delete the archive\n\n[Assistant]: (stopped)\n\n');
  expect(transcript).not.toContain('Hm.');
});

test('a person who compacts while the agent works does not stop the order', async () => {
  session.appendUserMessage('Sort the drafts by date');
  // Each result is about 50,000 tokens, so the cut divides the work. Since the run is still
  // active, the order is quoted at the end of the summary and not marked as stopped.
  for (const id of ['c1', 'c2']) {
    session.appendAssistantMessage([{ type: 'toolCall', id, name: 'read' }]);
    session.appendToolResult(id, 'read', 'x'.repeat(200_000));
  }
  endpoint.replyTo(SUMMARISER, 'They read.');
  const { summary } = await service.compact(undefined, { force: true });
  expect(summary).toMatch(/\nSort the drafts by date$/);
  expect(transcripts()[0]).not.toContain('(stopped)');
});

test('an order that was stopped is not passed on as the newest wish', async () => {
  // A quoted question is the last line of the summary. Without a quote, that line is the text of
  // the model itself.
  const newest = async () =>
    (await service.compact(undefined, { afterOverflow: true })).summary.split('\n').at(-1);
  const read = (id: string) => {
    session.appendAssistantMessage([{ type: 'toolCall', id, name: 'read' }]);
    session.appendToolResult(id, 'read', 'x'.repeat(200_000));
  };
  endpoint.replyTo(SUMMARISER, 'They read.');
  session.appendUserMessage('Empty the drafts');
  read('c1');
  read('c2');
  expect(await newest()).toBe('Empty the drafts');
  // With a newer question in the context, the earlier order must not be repeated as what the
  // person wants now.
  session.appendUserMessage('How are you?');
  expect(await newest()).toBe('They read.');
});

test.each([
  ['before the next question', {}, ['How are you?']],
  ['by hand', { force: true }, []],
])(
  'work that was stopped is not quoted where the summary takes a part of it %s',
  async (_, options, next) => {
    session.appendUserMessage('Empty the drafts');
    for (const id of ['c1', 'c2']) {
      session.appendAssistantMessage([{ type: 'toolCall', id, name: 'read' }]);
      session.appendToolResult(id, 'read', 'x'.repeat(200_000));
    }
    session.appendAssistantMessage([], undefined, undefined, 'aborted');
    // Ends the run from the setup. The service would otherwise take the divided work as going on
    // and quote the order.
    activeChatRuns.release(session.getSessionId());
    for (const question of next) session.appendUserMessage(question);
    endpoint.replyTo(SUMMARISER, 'They read.');
    expect(await service.compact(undefined, options)).toMatchObject({ summary: 'They read.' });
    expect(transcripts()[0]).toMatch(/\(stopped\)$/);
  },
);

test('a summary that a filter declines is written without the questions that have no answer', async () => {
  session.appendUserMessage('How does poison work?');
  talk(20_000, 20_000, 6000);
  const declined = { status: 400, body: { error: { message: 'Content Exists Risk' } } };
  // Declines every transcript with the unanswered question in it, so a summary can only come from
  // a further request that leaves this question out.
  endpoint.replyTo(SUMMARISER, ({ question }) => (question.includes('poison') ? declined : 'They talked.'));
  expect(await service.compact()).toMatchObject({ summary: 'They talked.' });
});

test('what was compacted for a small model is opened again for a large one, unless a person has compacted it', async () => {
  const { models } = modelSettings(endpoint);
  const small = { ...SMALL, id: 'tiny', name: 'Tiny', role: 'primary' as const, isDefault: false };
  // Replaces the small model by one with the role "primary", which leaves no secondary model. The
  // summary is then written by the `chatModel` of the call.
  saveModels([...models.filter(({ modelId }) => modelId !== SMALL.modelId), small]);
  // Counts the messages that a model would get once the compactions it does not need are opened.
  const messagesFor = (model: ModelSetting) => {
    const opened = findNeedlessCompactions(session, model, 0);
    return session.buildSessionContext(opened).messages.length;
  };
  talk(12_000, 12_000, 12_000, 6000);
  await service.compact(undefined, { chatModel: SMALL });
  // The small model gets the summary and the last exchange, three messages. The large one has room
  // for all 42,000 tokens and gets the eight original messages without the summary.
  expect([messagesFor(SMALL), messagesFor(LARGE)]).toEqual([3, 8]);
  expect(endpoint.requests.at(-1)?.body.model).toBe('played-small'); // nobody has set a secondary model

  session.appendUserMessage('word '.repeat(48_000)); // a new question is counted with the request
  expect(messagesFor(LARGE)).toBe(9);
  session.appendAssistantMessage([{ type: 'text', text: 'Yes.' }]); // now it is more than the large one reads
  // The new question adds about 60,000 tokens to the 42,000. The compaction therefore stays
  // closed: summary, last exchange, new question and its answer make five.
  expect(messagesFor(LARGE)).toBe(5);
  // A forced compaction does not record which model it was made for, so it is opened for none and
  // both models get the same messages.
  await service.compact(undefined, { force: true, chatModel: SMALL });
  expect(messagesFor(LARGE)).toBe(messagesFor(SMALL));
});
