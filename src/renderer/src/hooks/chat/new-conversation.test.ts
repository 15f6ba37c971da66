/*
 * Runs chat operations against a played bridge and checks what the person sees, what the list
 * shows and what is stored. Sending returns at once in these tests: the code waits with `settled`,
 * inspects the running answer, then ends the run through the bridge and inspects again. The stores
 * of open conversations and list rows live outside the tests, so the cleanup of `beforeEach`
 * empties them. The last two tables check how a title is cut out of a model's answer and which
 * model is asked for it.
 */
import { toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';

import { later, playBridge, textOf } from '../../../../../tests/support/window/played-bridge';
import type { ModelConfig } from '../../../../shared/types/settings';
import { SCENARIOS } from '../../components/chat/empty-state/scenarios';
import { AIService } from '../../services/AIService';
import { useModelLists } from '../../services/model-lists';
import { selectModel } from '../useSelectedModel';
import { createChatOperations } from './chat-operations';
import {
  normalizeGeneratedConversationTitle,
  selectSecondaryTitleModel,
} from './conversation-title-generation';
import { closeConversation, getConversation, getMessages, getShownId } from './open-conversations';
import {
  deleteFolder,
  getRow,
  loadConversations,
  pinConversation,
  renameConversation,
  useConversationList,
} from './useConversationList';

/**
 * The id of the first session that the bridge creates. Where a test has stored another
 * conversation before, the new one is `session-2` instead.
 */
const NEW = 'session-1';
const LONG = 'Plan a balcony garden for the spring';

const model = (id: string, role: ModelConfig['role'], more: Partial<ModelConfig> = {}): ModelConfig => ({
  id,
  providerId: 'p',
  modelId: id,
  name: id,
  role,
  isDefault: false,
  ...more,
});

let bridge: ReturnType<typeof playBridge>;
let chat: ReturnType<typeof createChatOperations>;
/**
 * A timer fires only after the promise callbacks that are already queued, and those they queue in
 * turn, so one call lets a whole chain of resolved bridge calls finish.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));
/**
 * One title lives in three places that are updated at different moments; comparing them together
 * shows when one lags behind.
 */
const titles = () => ({
  onScreen: getConversation(NEW)?.title,
  inList: getRow(NEW)?.title,
  stored: bridge.titleOf(NEW),
});

beforeEach(() => {
  bridge = playBridge();
  chat = createChatOperations(new AIService({ providerId: 'p', modelId: 'm' }), () => {});
  // Vitest runs the returned function after each test. The conversation leaves the screen before
  // it is closed, otherwise its id would stay the shown one and the next first message would
  // create no session. `true` replaces the list state instead of merging into it.
  return () => {
    chat.newConversation();
    closeConversation(NEW);
    useConversationList.setState(useConversationList.getInitialState(), true);
  };
});

test('a conversation without a model for titles is named after its first message, and keeps its name', async () => {
  void chat.sendMessage(LONG);
  await settled();
  expect(titles()).toMatchObject({ onScreen: '正在命名...', inList: '正在命名...' });
  expect(getRow(NEW)).toMatchObject({ preview: LONG, messageCount: 0 });
  bridge.runOf(NEW).end();
  await settled();
  // The message has 36 characters; its first 30, including the space after "the", remain before
  // the three dots.
  const name = 'Plan a balcony garden for the ...';
  expect(titles()).toEqual({ onScreen: name, inList: name, stored: name });

  // The run can be ended without waiting, because an existing conversation needs no new session.
  // The title saved this time still comes from the first question, so "And a hammock" must not
  // show up in it.
  void chat.sendMessage('And a hammock');
  bridge.runOf(NEW).end();
  await settled();
  expect(titles().stored).toBe(name);
});

test.each<[who: string, rename: () => Promise<unknown>, name: string]>([
  ['the person', () => renameConversation(NEW, 'Mine'), 'Mine'],
  [
    'the agent',
    async () => {
      // The agent's rename reaches the window in two steps: the title is stored first, and the
      // tool result then carries it to the screen and the list. Call and result belong together by
      // `callId`.
      await window.api.sessionRename(NEW, 'Its own');
      const call = { ...bridge.runOf(NEW).next(), callId: 'c', name: 'set_session_title' };
      bridge.fire('onAIStreamToolCall', { ...call, args: '{}' });
      const result = '{"success":true,"title":"Its own"}';
      bridge.fire('onAIStreamToolResult', { ...call, result, isError: false });
    },
    'Its own',
  ],
])('a title that %s gives survives the generated one and every save', async (_, rename, name) => {
  // Held back until after the rename, so that the generated title arrives last and would win if
  // nothing protected the given one.
  const generated = later<string>();
  bridge.play({ getModels: async () => [model('s', 'secondary')], aiGenerateText: () => generated.promise });
  void chat.sendMessage(LONG);
  await settled();
  await rename();
  expect(titles()).toEqual({ onScreen: name, inList: name, stored: name });
  generated.resolve('Generated');
  await settled();
  bridge.runOf(NEW).end();
  await settled();
  expect(titles()).toEqual({ onScreen: name, inList: name, stored: name });
});

test('whoever leaves before the first answer has ended finds the conversation named, listed and pinned', async () => {
  bridge.play({
    getModels: async () => [model('s', 'secondary')],
    aiGenerateText: async () => '“阳台种菜”',
    conversationPin: async () => {},
  });
  void chat.sendMessage(LONG);
  await settled();
  // The run is still pending, so the conversation stays open in the store although it is off
  // screen.
  chat.newConversation();
  await pinConversation(NEW);
  // Reloads the list while the optimistic row still exists; neither the generated title nor the
  // pin may get lost in that.
  await loadConversations();
  expect(getRow(NEW)).toMatchObject({ title: '阳台种菜', isPinned: true });
  // Some text is needed here: a run that is done without any part gets an error, and a failed
  // conversation is not closed, so the last expectation would not hold.
  bridge.runOf(NEW).say('Gladly');
  bridge.runOf(NEW).end();
  await settled();
  expect(getRow(NEW)?.title).toBe('阳台种菜');
  expect(useConversationList.getState().optimistic.size).toBe(0);
  expect(getConversation(NEW)).toBeUndefined();
});

test('a conversation begun in a folder lies there from its first message on', async () => {
  chat.newConversation('recipes');
  void chat.sendMessage('Soup');
  await settled();
  expect(getRow(NEW)?.folderId).toBe('recipes');
  // Exactly one move, made along with the optimistic row of the first message.
  expect(bridge.callsOf('conversationMoveToFolder')).toEqual([[NEW, 'recipes']]);
});

// The folder is only remembered until a session exists, so deleting it has to clear that memory
// too; otherwise the first message would file the conversation under an id that is gone.
test('a folder that is deleted before the first message takes the conversation along nowhere', async () => {
  chat.newConversation('recipes');
  await deleteFolder('recipes');
  void chat.sendMessage('Soup');
  await settled();
  expect(getRow(NEW)?.folderId).toBeNull();
  expect(bridge.callsOf('conversationMoveToFolder')).toEqual([]);
});

// The second message is sent while the session of the first is still being created, and has to
// wait for that one. Each message adds a question and an empty answer, hence the four texts.
test('two messages sent in one go share the new conversation', async () => {
  void chat.sendMessage('One');
  void chat.sendMessage('Two');
  await settled();
  expect(bridge.callsOf('sessionCreate')).toHaveLength(1);
  expect(getMessages().map(textOf)).toEqual(['One', '', 'Two', '']);
});

test('a message goes to its own new conversation, even when the person has moved on', async () => {
  bridge.store('b', 'Eins');
  void chat.sendMessage('One');
  // Switches while the session is still being created. The message must neither appear in "b" nor
  // pull the screen back to the new conversation.
  await chat.switchConversation('b');
  await settled();
  expect(getShownId()).toBe('b');
  expect(getMessages().map(textOf)).toEqual(['Eins']);
  expect(bridge.textsOf('session-2')).toEqual(['One']);
  bridge.runOf('session-2').end();
  await settled();
});

test('without a vault nothing is sent, and the next try may succeed', async () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const told = vi.spyOn(toast, 'error');
  bridge.play({ sessionCreate: () => Promise.reject(new Error('Vault path not set')) });
  expect(await chat.sendMessage('Hello')).toBeNull();
  expect(warned).toHaveBeenCalledOnce();
  expect(told).toHaveBeenCalledWith(expect.any(String), { description: 'Vault path not set' });
  warned.mockRestore();
  // Without a session there is no id to file anything under, so neither a message nor a row may be
  // left behind.
  expect([getMessages(), useConversationList.getState().conversations]).toEqual([[], []]);

  // This `sessionCreate` only returns an id, so the conversation is put into the bridge by hand.
  bridge.store(NEW);
  bridge.play({ sessionCreate: async () => ({ sessionId: NEW, sessionFile: '' }) });
  void chat.sendMessage('Hello again');
  await settled();
  expect(getMessages().map(textOf)).toEqual(['Hello again', '']);
});

test('a run gets what was chosen when its message was sent', async () => {
  const image = { path: 'C:\\a.png', mimeType: 'image/png' };
  useModelLists.setState({ models: ['default', 'first', 'second'].map((id) => model(id, 'primary')) });
  selectModel('first');
  void chat.sendMessage('Look', { docRefs: ['a.md'], imageRefs: [image], toolNames: ['grep'] });
  // Comes after sending but before the session exists; the run and the save must still use
  // "first".
  selectModel('second');
  await settled();
  const { request } = bridge.runOf(NEW);
  expect(request.messages).toEqual([{ role: 'user', content: 'Look' }]);
  // `toEqual` ignores keys that are undefined, so the missing `activeSkillId` does not matter.
  expect(request.context).toEqual({
    docRefs: ['a.md'],
    imageRefs: [image],
    selectedTools: ['grep'],
    projectId: undefined,
  });
  expect(getMessages()[0]?.parts.map(({ type }) => type)).toEqual(['image', 'image', 'text']); // the note, too
  // Before the answer, because the window may be closed by its end.
  expect(bridge.callsOf('conversationSave')).toEqual([
    [expect.objectContaining({ title: 'Look', messages: [], lastModelId: 'first', chosenModelId: 'first' })],
  ]);
  bridge.runOf(NEW).end();
  await settled();
});

test('a scenario names its conversation and sends its prompt unseen', async () => {
  void chat.sendScenarioPrompt(SCENARIOS[0]!.prompt, 'Cooking');
  await settled();
  expect(getMessages()[0]).toMatchObject({ isMeta: true });
  expect(getRow(NEW)).toMatchObject({ title: 'Cooking', preview: 'Cooking' });
  bridge.runOf(NEW).end();
  await settled();
  expect(titles().stored).toBe('Cooking');
  // Leaving and closing drops the copy in memory, so the switch has to read the conversation back,
  // and `isMeta` must have survived storage.
  chat.newConversation();
  closeConversation(NEW);
  await chat.switchConversation(NEW);
  expect(getMessages().map(({ isMeta }) => isMeta)).toEqual([true]);
});

// Only the first line with text counts, without heading, list, bold or quotation marks. 60
// characters are cut to 40, and a blank answer gives an empty title.
test.each([
  ['## “阳台种菜计划”\n因为它说的是阳台。', '阳台种菜计划'],
  ['\n- "Garden plans"', 'Garden plans'],
  ['**Garden plans**', 'Garden plans'],
  [`${'很'.repeat(60)}`, '很'.repeat(40)],
  [' \n ', ''],
])('the answer %j becomes the title %j', (answer, title) => {
  expect(normalizeGeneratedConversationTitle(answer)).toBe(title);
});

// A default secondary model wins over an earlier secondary one, and a primary default does not
// count. Embedding models are passed over; with primary models alone there is none.
test.each([
  [
    'b',
    [
      model('a', 'primary', { isDefault: true }),
      model('c', 'secondary'),
      model('b', 'secondary', { isDefault: true }),
    ],
  ],
  ['b', [model('a', 'secondary', { kind: 'embedding' }), model('b', 'secondary')]],
  [undefined, [model('a', 'primary')]],
])('%s names conversations', (id, models) => expect(selectSecondaryTitleModel(models)?.id).toBe(id));
