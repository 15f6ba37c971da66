import { useLayoutEffect, useState, useSyncExternalStore } from 'react';
import { create } from 'zustand';

import { messageModelDraft } from '../../../shared/drafts';
import { chatModelOf } from '../../../shared/model-choice';
import type { SessionMeta } from '../../../shared/types/conversations';
import { textOr } from '../../../shared/values';
import { AIService } from '../services/AIService';
import { keepDraft, readDraft, subscribeToDrafts } from '../services/drafts';
import { useModelLists } from '../services/model-lists';

export type ModelChoice = Pick<SessionMeta, 'lastModelId' | 'chosenModelId'>;

/**
 * The conversation on screen, null for a new one, and the choice that is stored with it. What the person chooses for the
 * next message is a draft until that is sent. An empty choice means the default model, so that the conversation follows
 * when another one becomes the default.
 */
const useStoredChoice = create<{ conversationId: string | null; chosenModelId: string }>(() => ({
  conversationId: null,
  chosenModelId: '',
}));

function getChosenModelId(): string {
  const { conversationId, chosenModelId } = useStoredChoice.getState();
  return textOr(readDraft(messageModelDraft(conversationId)), chosenModelId);
}

/** Returns the selected model and the one chat client of the window, which asks that model. */
export function useSelectedModel() {
  const lists = useModelLists();
  useStoredChoice();
  const chosenModelId = useSyncExternalStore(subscribeToDrafts, getChosenModelId);
  const [aiService] = useState(() => new AIService({ providerId: '', modelId: '' }));
  const selectedModel = chatModelOf(lists, chosenModelId);

  // A layout effect, because the effects of the chat screen may send a queued message to the conversation just opened.
  useLayoutEffect(() => {
    const { providerId = '', modelId = '', contextWindow, supportsVision } = selectedModel ?? {};
    aiService.updateConfig({ providerId, modelId, contextWindow, supportsVision });
  }, [aiService, selectedModel]);

  return { aiService, selectedModel, selectedModelId: selectedModel?.id ?? '' };
}

/** Selects a model for the conversation on screen. An empty id or a deleted model selects the default model. */
export function selectModel(id: string): void {
  const { conversationId } = useStoredChoice.getState();
  const isDefault = id === chatModelOf(useModelLists.getState())?.id;
  // Also when it is the stored choice: messages may be queued with another one.
  keepDraft(messageModelDraft(conversationId), isDefault ? '' : id);
}

/** Returns what a conversation stores of the selected model. */
export function getModelChoice(): ModelChoice {
  const chosenModelId = getChosenModelId();
  return { lastModelId: chatModelOf(useModelLists.getState(), chosenModelId)?.id, chosenModelId };
}

/** For another conversation on screen. */
export const showModelChoice = (conversationId: string | null, chosenModelId = ''): void =>
  useStoredChoice.setState({ conversationId, chosenModelId });

export const forgetModelChoice = (conversationId: string | null): void =>
  keepDraft(messageModelDraft(conversationId), undefined);

/** The new conversation has got its id. */
export function moveModelChoice(conversationId: string): void {
  keepDraft(messageModelDraft(conversationId), readDraft(messageModelDraft(null)));
  forgetModelChoice(null);
}

/** A message was sent with this choice. A newer one stays a draft. */
export function noteStoredChoice(conversationId: string, chosenModelId: string): void {
  if (useStoredChoice.getState().conversationId === conversationId)
    useStoredChoice.setState({ chosenModelId });
  if (readDraft(messageModelDraft(conversationId)) === chosenModelId) forgetModelChoice(conversationId);
}
