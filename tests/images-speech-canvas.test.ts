/*
 * Sets up an image and a speech provider through the API, both pointing at one played server, and
 * has the scripted model call four tools in a single turn. The results the model gets back are
 * then compared with what the app gives out and what lies in the vault. Last of all, the files of
 * the vault and of the home folder are searched for the API key, after it has been both saved and
 * used.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { beforeAll, expect, test } from 'vitest';

import { startChatting, startConversation } from './support/conversation';
import { playServer } from './support/played-server';

/**
 * Both providers get the same key, so one search covers them both.
 */
const KEY = 'geheim-0123456789';

let chatting: Awaited<ReturnType<typeof startChatting>>;
beforeAll(async () => void (chatting = await startChatting()));

test('what a person sets up, the agent can make: an image, speech and a canvas, and no API key is stored in plain text', async () => {
  const { vault, model, app } = chatting;
  const picture = Buffer.from('pixels').toString('base64');
  // Plays both services: a URL containing "images" gets the picture as JSON, any other the bytes
  // of "sound".
  const server = await playServer(({ url }) => ({
    body: url?.includes('images') ? `{"data":[{"b64_json":"${picture}"}]}` : 'sound',
  }));

  const [image] = (await app.api('imageGetProviders')).providers;
  if (!image) throw new Error('There is no preset for images');
  await app.api('imageSaveProvider', { ...image, baseURL: server.address, apiKey: KEY });
  const speech = (await app.api('ttsGetProviderSettings')).presets.find(
    ({ id }) => id === 'openai-compatible',
  );
  if (!speech) throw new Error('There is no preset for speech');
  const auth_values = { api_key: KEY, base_url: server.address, model: 'm' };
  await app.api('ttsSaveProvider', { ...speech.provider, active: true, auth_values });

  const talk = await startConversation(app);
  const conversationId = talk.sessionId;
  const toolCalls = [
    { name: 'generate_image', args: { prompt: 'a bee' } },
    { name: 'text_to_speech', args: { text: 'Buzz' } },
    {
      name: 'create_canvas',
      args: { title: 'Bees', content: 'They fly.', identifier: 'bees' },
    },
    { name: 'publish_canvas', args: { identifier: 'bees' } },
  ];
  // The first reply asks for the tools, the second ends the turn. Publishing names the canvas by
  // the identifier given on creation, so it has to come after it.
  model.reply({ toolCalls }, 'Done.');
  expect(await talk.say('Make something about bees.')).toBeUndefined();

  // The last request to the model carries the tool results as JSON texts, in the order of the
  // calls. Without a request the list is empty and the comparison fails.
  const results = model.requests.at(-1)?.toolResults.map((text) => JSON.parse(text)) ?? [];
  expect(results).toMatchObject([
    { success: true, providerName: image.name },
    { success: true, textLength: 4 },
    { canvasId: 'bees' },
    { publishedPath: 'Bees.md' },
  ]);
  // The bytes must come back unchanged: the data URL ends in the same base64 text that the server
  // sent.
  expect(await app.api('imageGetData', results[0].filePath)).toBe(`data:image/png;base64,${picture}`);
  expect(await app.api('ttsGetAudio', results[1].filePath)).toMatch(/^data:audio\/mp3;base64,/);
  expect(await app.api('canvasList', conversationId)).toMatchObject([
    { id: 'bees', meta: { status: 'published' } },
  ]);
  expect(readFileSync(join(vault, 'Bees.md'), 'utf8')).toContain('They fly.');

  const telling = [vault, app.home].flatMap(listFiles).filter((file) => holds(file, KEY));
  expect(telling).toEqual([]);
  expect(app.output).not.toContain(KEY);
});

/**
 * `parentPath` is the folder an entry lies in, not the one the search began with, so nested files
 * get their full path too.
 */
const listFiles = (folder: string): string[] =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name));

function holds(file: string, text: string): boolean {
  try {
    // Read without an encoding, the file stays a buffer and is searched byte by byte, which also
    // works for binary files.
    return readFileSync(file).includes(text);
  } catch {
    return false; // the browser may delete its own files at any time
  }
}
