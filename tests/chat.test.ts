import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { beforeAll, expect, test } from 'vitest';

import { type App, startApp } from './support/app';
import { startConversation } from './support/conversation';
import { type ModelEndpoint, startModelEndpoint } from './support/model-endpoint';
import { modelSettings } from './support/model-settings';

const vault = mkdtempSync(join(tmpdir(), 'vault-'));
let model: ModelEndpoint;
let app: App;

beforeAll(async () => {
  model = await startModelEndpoint();
  app = await startApp({ vault, settings: modelSettings(model) });
  return () => model.close();
});

test('a message is answered with tools, shown as it grows, kept, and known to the next one', async () => {
  writeFileSync(join(vault, 'tea.md'), 'Assam');
  const talk = await startConversation(app);
  const toolCalls = [{ name: 'list_files', args: { path: '.' } }];
  model.reply({ reasoning: 'Look first.', text: 'Let me see.', toolCalls }, 'There is one note.', 'Assam.');

  expect(await talk.say('What is in my vault?')).toBeUndefined();
  const kept = [
    'user: What is in my vault?',
    'assistant: Look first. | Let me see. | list_files done',
    'assistant: There is one note.',
  ];
  expect(await talk.read()).toEqual(kept);
  expect(model.requests.at(-1)?.toolResults).toEqual([expect.stringContaining('tea.md')]);
  const snapshots = await app.events('onConversationSnapshotUpdate');
  expect(snapshots.at(-1)).toMatchObject({
    status: 'done',
    message: { parts: [{ type: 'text', text: 'Let me see.There is one note.' }] },
  });

  expect(await talk.say('Which tea?')).toBeUndefined();
  const asked = model.requests.at(-1)?.messages ?? [];
  expect(asked.map(({ role }) => role)).toEqual(['system', 'user', 'assistant', 'tool', 'assistant', 'user']);
  expect(asked[1]?.text).toBe('What is in my vault?'); // what the program adds to a question is gone afterwards
  expect(asked[5]?.text).toMatch(/^<system-reminder>[^]*Which tea\?$/);
});
