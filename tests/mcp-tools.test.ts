/*
 * Drives the real window against a sample server, run by Node as a child process, and against a
 * scripted model. The checks look at the requests that reach the model, since these show which
 * tools were offered and what came back from them. The first test is one long sequence in which
 * each step needs the state left by the one before, from adding the server to removing it. The
 * second starts with the server already configured and lets the model's endpoint refuse requests
 * until the tools suit it.
 */
import { fileURLToPath } from 'node:url';

import { expect, test } from 'vitest';

import type { McpConfig } from '../src/shared/types/mcp';
import { startChatting, startConversation } from './support/conversation';

const SERVER = fileURLToPath(new URL('support/mcp-server.mjs', import.meta.url));

test('a person adds a server on screen, switches one of its tools off, and the agent calls another', async () => {
  const { model, app } = await startChatting();
  const press = (name: string) => app.page.locator(`aria/${name}[role="button"]`).click();
  const openScreen = () => app.page.goto('http://app.localhost/?view=mcp');
  // Reads the latest request only, so a turn has to be over before this is asked. Built-in tools
  // lack the prefix and drop out.
  const offered = () => (model.requests.at(-1)?.tools ?? []).filter((name) => name.startsWith('mcp__'));

  await openScreen();
  await press('Add MCP Server');
  await app.page.locator('aria/Server name[role="textbox"]').fill('sample');
  await app.page.locator('aria/Command[role="textbox"]').fill(process.execPath);
  // The two blanks in a row are deliberate input: the field has to split them into the path and
  // one further argument.
  await app.page.locator('aria/Arguments[role="textbox"]').fill(`${SERVER}  stdio`);
  await app.page.locator('aria/Environment variables[role="textbox"]').fill('SECRET=geheim-0123456789');
  await press('Add');
  await app.page.locator('::-p-text(Connected)').click();
  await press('Disable draw');
  // The button changes its name once the tool is off. Without this wait the conversation could
  // begin with the tool still on offer.
  await app.page.locator('aria/Enable draw[role="button"]').wait();

  const talk = await startConversation(app);
  const greet = { name: 'mcp__sample__greet_person', args: { name: 'Ada' } };
  // One answer with two calls, then the closing answer, so this turn takes two requests.
  model.reply({ toolCalls: [greet, { name: 'mcp__sample__fail', args: {} }] }, 'Done.');
  expect(await talk.say('Greet Ada.')).toBeUndefined();
  // Results come in the order of the calls. The message of the failed tool goes to the model like
  // a result, and the turn still ends without an error.
  expect(model.requests.at(-1)?.toolResults).toEqual(['Hello,\nAda', 'The disk is full.']);
  expect(await talk.read()).toContain('assistant: mcp__sample__greet_person done | mcp__sample__fail error');
  expect(offered()).toEqual(
    ['greet_person', 'look_around', 'fail', 'break_down', 'wait'].map((name) => `mcp__sample__${name}`),
  );

  model.reply({ toolCalls: [{ name: 'mcp__sample__look_around', args: {} }] }, 'Done.');
  await talk.say('Look around.');
  // This tool's result is JSON with the process id of the server, which lets the test end that
  // process as a crash would.
  process.kill(JSON.parse(model.requests.at(-1)?.toolResults.at(-1) ?? '').pid, 'SIGKILL');
  // The crash is noticed with some delay. Calling before the status has changed would not test the
  // recovery of a failed server.
  await expect.poll(async () => (await app.api('mcpGetServers'))[0]?.status).toBe('error');
  model.reply({ toolCalls: [greet] }, 'Done.');
  await talk.say('Greet her again.');
  // Nobody restarted the server: the call itself has to bring it back.
  expect(model.requests.at(-1)?.toolResults.at(-1)).toBe('Hello,\nAda');
  expect((await app.api('mcpGetServers'))[0]?.status).toBe('connected');

  model.reply({ toolCalls: [{ name: 'mcp__sample__wait', args: {} }] });
  // Not awaited, because the turn has to be stopped while its tool is still running.
  const waiting = talk.say('Wait.');
  // Events add up over the test: two calls in the first answer, then look_around, the second
  // greeting and now wait make five.
  await expect.poll(async () => (await app.events('onAIStreamToolCall')).length).toBe(5);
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

test('the first question has the tools of the servers, except those that its model refuses', async () => {
  const sample = {
    name: 'sample',
    command: process.execPath,
    args: [SERVER, 'stdio', 'many'],
    enabled: true,
  };
  const mcp = { servers: [sample], disabledTools: [] } as unknown as McpConfig;
  const { model, app } = await startChatting({ mcp, subagentEnabled: true });
  const counts: number[] = [];
  const refusal = (message: string) => ({ status: 400, body: { error: { message } } });
  // Plays an endpoint with two objections, the number of tools first and then the schema of one
  // tool. It notes the size of each request before it judges it.
  const answer = ({ tools }: { tools: string[] }) => {
    counts.push(tools.length);
    if (tools.length > 128) {
      const lengths = `maximum length 128, but got an array with length ${tools.length} instead`;
      return refusal(`Invalid 'tools': array too long. Expected an array with ${lengths}.`);
    }
    const refused = 'mcp__sample__draw';
    if (tools.includes(refused)) {
      return refusal(`Invalid schema for function '${refused}': False is not of type 'array'.`);
    }
    return 'It is sunny.';
  };
  // One for each expected request: three for the first question and one for the second.
  model.reply(answer, answer, answer, answer);

  const talk = await startConversation(app);
  expect(await talk.say('How is the weather?')).toBeUndefined();
  await talk.say('And tomorrow?');
  // The full list is refused as too long, the list cut to 128 is refused for draw, and the third
  // holds 128 again, with another tool in its place. The second question passes at once, so what
  // was learned is kept.
  expect(counts).toEqual([expect.any(Number), 128, 128, 128]);
  expect(model.requests.at(-1)?.tools).toEqual(
    expect.arrayContaining(['spawn_subagent', 'mcp__sample__fail']),
  );

  await app.page.locator('::-p-text(played-large takes no more tools)').wait();
  await app.page.locator('aria/Close[role="button"]').click();
  await app.page.goto('http://app.localhost/?view=mcp');
  await app.page.locator('::-p-text(left out for some models)').click();
  await app.page.locator('::-p-text(whose provider refuses the description of its parameters)').wait();
  expect(await app.page.$('::-p-text(played-large takes no more tools)')).toBeNull(); // it was closed
});
