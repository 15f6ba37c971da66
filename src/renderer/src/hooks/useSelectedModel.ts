import { useEffect, useState } from 'react';

import { AIService } from '../services/AIService';
import { type ModelLists, useModelLists } from '../services/model-lists';

/** The model selected for the chat, kept until the window is closed, and the window's only chat client. */
export function useSelectedModel() {
  const lists = useModelLists();
  const [aiService] = useState(() => new AIService({ providerId: '', modelId: '' }));
  const [chosenId, setSelectedModelId] = useState('');

  const selectedModelId = stillThere(chosenId, lists);
  if (selectedModelId !== chosenId) setSelectedModelId(selectedModelId);
  const selectedModel = lists.models.find(({ id }) => id === selectedModelId);

  useEffect(() => {
    if (!selectedModel) return;
    const { providerId, modelId, contextWindow, supportsVision } = selectedModel;
    aiService.updateConfig({ providerId, modelId, contextWindow, supportsVision });
  }, [aiService, selectedModel]);

  return { aiService, selectedModel, selectedModelId, setSelectedModelId };
}

/** Falls back to the default model when the chosen one was deleted or went with the cloud account. */
function stillThere(chosenId: string, { models, defaultModelId }: ModelLists): string {
  const has = (id: string) => models.some((model) => model.id === id);
  return [chosenId, defaultModelId].find(has) ?? models[0]?.id ?? '';
}
