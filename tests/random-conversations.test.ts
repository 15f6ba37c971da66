/*
 * Plays random actions against the chat, such as asking, switching, stopping, renaming and
 * deleting, and notes in a map what each conversation should hold. After the last step the stored
 * conversations and the texts on the screen are compared with that map. The words of an answer
 * carry the label of its question, so a word that lands in the wrong conversation is noticed. The
 * seed fixes the random numbers, but not the timing of the answers.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import type { Conversation } from '../src/shared/types/conversations';
import { startApp } from './support/app';
import { openChatInPage } from './support/chat-in-page';
import { startModelEndpoint } from './support/model-endpoint';
import { modelSettings } from './support/model-settings';
import { seededRandom } from './support/seeded-random';

/** Another seed gives another sequence of random actions, more steps a longer one. */
const SEED = Number(process.env.SEED ?? 1);
const STEPS = Number(process.env.STEPS ?? 30);

/** Every word says to which question it belongs. */
const wordsFor = (question: string) => Array.from({ length: 15 }, (_, place) => `${question}.${place} `);

/**
 * What is expected of one conversation, kept in the map under its id. The questions stand in the
 * order in which they were asked.
 */
interface Played {
  questions: string[];
  /** How many of them had been asked at the last stop: their answers may be cut short. */
  stoppedAt: number;
  name?: string;
}

test(`whatever an impatient person does, no conversation takes from another (seed ${SEED})`, async () => {
  const model = await startModelEndpoint();
  // The last word of the message becomes the label: "q3" is answered with "q3.0 " up to "q3.14 ".
  // The delay stretches the answer, so that later steps can fall into it.
  model.replyTo(/\bq\d+$/, async ({ question }) => ({
    text: wordsFor(question.split(/\s/).at(-1)!),
    delayMs: 15,
  }));
  const vault = mkdtempSync(join(tmpdir(), 'vault-'));
  const app = await startApp({ vault, settings: modelSettings(model) });
  const chat = await openChatInPage(app);

  const random = seededRandom(SEED);
  const conversations = new Map<string, Played>();
  // Gives undefined while the map is empty. It is called in each step, needed or not, so a step
  // takes two numbers from the sequence whatever it does.
  const any = () => [...conversations.keys()][Math.floor(random() * conversations.size)];
  let asked = 0;

  for (let step = 0; step < STEPS; step++) {
    const { id: shown } = await chat.look();
    const dice = random();
    const other = any();
    // Without a conversation any roll asks a question. Otherwise 40 % ask, 30 % switch, 10 % stop,
    // 8 % begin a new conversation, 8 % rename and 4 % delete; a roll of 0.75 stops.
    if (dice < 0.4 || !other) {
      const question = `q${++asked}`;
      await chat.send(question);
      // The id becomes the key of the map, and a new conversation may not have one right after
      // sending.
      await expect.poll(async () => (await chat.look()).id).toBeTruthy();
      const { id } = await chat.look();
      const known = conversations.get(id) ?? { questions: [], stoppedAt: 0 };
      conversations.set(id, { ...known, questions: [...known.questions, question] });
    } else if (dice < 0.7) {
      await chat.call('switchConversation', other);
    } else if (dice < 0.8) {
      await chat.call('stopGeneration');
      const stopped = conversations.get(shown);
      // After a stop with two questions, the answers at places 0 and 1 may be cut short, while a
      // third one asked later must be whole.
      if (stopped) stopped.stoppedAt = stopped.questions.length;
    } else if (dice < 0.88) {
      await chat.call('newConversation');
    } else if (dice < 0.96) {
      conversations.get(other)!.name = `Named in step ${step}`;
      await chat.call('renameConversation', other, `Named in step ${step}`);
    } else {
      conversations.delete(other);
      await chat.call('deleteConversation', other);
    }
  }

  // Both lists are sorted because the order does not matter here, but a deleted conversation that
  // came back or a doubled one does.
  const rows = await app.api('conversationList');
  expect(rows.map(({ id }) => id).sort()).toEqual([...conversations.keys()].sort());
  for (const [id, played] of conversations) {
    const read = async () => (await app.api('conversationGet', id))!;
    // The last question is awaited first, since "not being answered" could also be true before it
    // has arrived.
    await expect.poll(async () => textsOf(await read())).toContain(played.questions.at(-1));
    await expect.poll(async () => (await read()).isBeingAnswered).toBe(false);
    const stored = await read();
    const texts = textsOf(stored);
    expect(texts).toEqual(expectedTexts(played, texts));
    if (played.name) expect(stored.title).toBe(played.name);
    await chat.call('switchConversation', id);
    expect((await chat.look()).texts).toEqual(texts);
  }
  await model.close();
});

/**
 * Gives one string for each message. A part without text is shown by its type, so an unexpected
 * part makes the comparison fail.
 */
const textsOf = ({ messages }: Conversation) =>
  messages.map(({ parts }) => parts.map((part) => ('text' in part ? part.text : part.type)).join());

/** Each question with its whole answer. Of a stopped answer, any beginning is accepted. */
function expectedTexts({ questions, stoppedAt }: Played, texts: string[]): string[] {
  // With stoppedAt 1 and the questions q1 and q2, q1 may be followed by just "q1.0 q1.1 ", but q2
  // needs all 15 words. If q1 got no answer, the next text is "q2", which is no beginning of its
  // answer, so the question is expected alone.
  return questions.flatMap((question, place) => {
    const answer = wordsFor(question).join('');
    const kept = texts[texts.indexOf(question) + 1] ?? '';
    if (place >= stoppedAt) return [question, answer];
    return answer.startsWith(kept) && kept ? [question, kept] : [question];
  });
}
