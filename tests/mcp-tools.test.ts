import { fileURLToPath } from 'node:url';

import { expect, test } from 'vitest';

import { startChatting, startConversation } from './support/conversation';

const SERVER = fileURLToPath(new URL('support/mcp-server.mjs', import.meta.url));

test('a person adds a server on screen, switches one of its tools off, and the agent calls another', async () => {
  const { model, app } = await startChatting();
  const press = (name: string) => app.page.locator(`aria/${name}[role="button"]`).click();
  const openScreen = () => app.page.goto('http://app.localhost/?view=mcp');
  const offered = () => (model.requests.at(-1)?.tools ?? []).filter((name) => name.startsWith('mcp__'));

  await openScreen();
  await press('Add MCP Server');
  await app.page.locator('aria/Server name[role="textbox"]').fill('sample');
  await app.page.locator('aria/Command[role="textbox"]').fill(process.execPath);
  await app.page.locator('aria/Arguments[role="textbox"]').fill(`${SERVER}  stdio`);
  await app.page.locator('aria/Environment variables[role="textbox"]').fill('SECRET=geheim-0123456789');
  await press('Add');
  await app.page.locator('::-p-text(Connected)').click();
  await press('Disable draw');
  await app.page.locator('aria/Enable draw[role="button"]').wait();

  const talk = await startConversation(app);
  const greet = { name: 'mcp__sample__greet_person', args: { name: 'Ada' } };
  model.reply({ toolCalls: [greet, { name: 'mcp__sample__fail', args: {} }] }, 'Done.');
  expect(await talk.say('Greet Ada.')).toBeUndefined();
  expect(model.requests.at(-1)?.toolResults).toEqual(['Hello,\nAda', 'The disk is full.']);
  expect(await talk.read()).toContain('assistant: mcp__sample__greet_person done | mcp__sample__fail error');
  expect(offered()).toEqual(
    ['greet_person', 'look_around', 'fail', 'break_down', 'wait'].map((name) => `mcp__sample__${name}`),
  );

  model.reply({ toolCalls: [{ name: 'mcp__sample__wait', args: {} }] });
  const waiting = talk.say('Wait.');
  await expect.poll(async () => (await app.events('onAIStreamToolCall')).length).toBe(3);
  await talk.stop();
  await waiting; // long before the tool is done

  await app.restart();
  await expect.poll(async () => (await app.api('mcpGetServers'))[0]?.status).toBe('connected');
  await talk.say('Hello again.');
  expect(offered()).not.toContain('mcp__sample__draw');
  await expect(app.api('mcpRestartServer', 'none')).rejects.toThrow('MCP server "none" not found');

  await openScreen();
  await press('Remove');
  await app.page.locator('::-p-text(No MCP servers yet)').wait();
  expect((await app.api('mcpGetConfig')).servers).toEqual([]);
});
