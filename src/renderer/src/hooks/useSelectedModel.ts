import { useLayoutEffect, useState } from 'react';
import { create } from 'zustand';

import { chatModelOf } from '../../../shared/model-choice';
import type { SessionMeta } from '../../../shared/types/conversations';
import { AIService } from '../services/AIService';
import { useModelLists } from '../services/model-lists';

export type ModelChoice = Pick<SessionMeta, 'lastModelId' | 'chosenModelId'>;

/**
 * The model that the person has chosen for the conversation on screen. It is empty for the default model, so that the
 * conversation follows when another model becomes the default.
 */
const useChosenModel = create<{ chosenModelId: string }>(() => ({ chosenModelId: '' }));

/** Returns the selected model and the one chat client of the window, which asks that model. */
export function useSelectedModel() {
  const lists = useModelLists();
  const { chosenModelId } = useChosenModel();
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
  const isDefault = id === chatModelOf(useModelLists.getState())?.id;
  useChosenModel.setState({ chosenModelId: isDefault ? '' : id });
}

/** Returns what a conversation stores of the selected model. */
export function getModelChoice(): ModelChoice {
  const { chosenModelId } = useChosenModel.getState();
  return { lastModelId: chatModelOf(useModelLists.getState(), chosenModelId)?.id, chosenModelId };
}
