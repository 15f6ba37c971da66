/*
 * Walks one rendered hook through a chain of openings, choices and changes of the default model,
 * with conversations stored in a played bridge. Each step starts from the state that the one
 * before it left, so their order matters.
 */
import { act, renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';

import { playBridge } from '../../../../tests/support/window/played-bridge';
import type { ModelConfig } from '../../../shared/types/settings';
import { useModelLists } from '../services/model-lists';
import { createChatOperations } from './chat/chat-operations';
import { selectModel, useSelectedModel } from './useSelectedModel';

const model = (id: string): ModelConfig => ({
  id,
  providerId: 'p',
  modelId: `${id}-name`,
  name: id,
  role: 'primary',
  isDefault: id === 'a',
});

test('a conversation keeps the model chosen for it, and every other one follows the default model', async () => {
  const bridge = playBridge();
  // The four conversations differ in what is stored: a chosen model, an empty choice that follows
  // the default, only the model used last, and nothing at all.
  Object.assign(bridge.store('chosen', 'Hi'), { lastModelId: 'c', chosenModelId: 'c' });
  Object.assign(bridge.store('default', 'Hi'), { lastModelId: 'a', chosenModelId: '' });
  Object.assign(bridge.store('old file', 'Hi'), { lastModelId: 'a' });
  bridge.store('schedule', 'Hi');
  useModelLists.setState({ models: ['a', 'b', 'c'].map(model), defaultModelId: 'a' });
  const { result } = renderHook(useSelectedModel);
  const selected = () => result.current.selectedModelId;
  const chat = createChatOperations(result.current.aiService, () => {});
  const open = (id: string) => act(() => chat.switchConversation(id));
  const setDefault = (defaultModelId: string) => act(() => useModelLists.setState({ defaultModelId }));

  expect(selected()).toBe('a');
  setDefault('b');
  expect(selected()).toBe('b');

  await open('chosen');
  expect(selected()).toBe('c');
  act(() => chat.newConversation());
  expect(selected()).toBe('b');
  await open('old file');
  // Without a stored choice the model used last counts as chosen, so `a` stays although the
  // default is `b` by now.
  expect(selected()).toBe('a');
  await open('default');
  expect(selected()).toBe('b');
  // Puts `c` on screen first, to show that its choice does not pass to the next conversation.
  await open('chosen');
  await open('schedule');
  expect(selected()).toBe('b');

  // This choice is only a draft so far. Neither opening the same conversation again nor a new
  // default may drop it.
  act(() => selectModel('c'));
  await open('schedule'); // is on screen already
  setDefault('a');
  expect(selected()).toBe('c');

  // The choice is not stored before the answer has come.
  act(() => void chat.sendMessage('How are you?'));
  // Leaves while the answer is still running; the request must carry `c`, and the choice must be
  // there on return.
  await open('default');
  expect(bridge.runOf('schedule').request.config).toMatchObject({ modelId: 'c-name' });
  expect(selected()).toBe('a');
  await open('schedule');
  expect(selected()).toBe('c');

  // The chosen `c` no longer exists, so the default `a` takes its place.
  act(() => useModelLists.setState({ models: ['a', 'b'].map(model) }));
  expect(selected()).toBe('a');
});
