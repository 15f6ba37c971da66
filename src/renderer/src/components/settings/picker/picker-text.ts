/**
 * Holds the texts of the model checklist and of the form for typed models in English and Chinese,
 * as a pair from which useText picks. Typing zh as typeof en makes a missing key a compile error.
 */
const en = {
  selectModels: 'Select models to enable',
  searchModels: 'Search models...',
  noModels: 'No models found',
  added: 'Added',
  manualModelLabel: 'Add Model Manually',
  manualModelPlaceholder: 'e.g., glm-4.5-air',
  manualKindHint: 'Pick Embedding for vector memory models (e.g. qwen3-embedding-8b).',
  addModel: 'Add',
  kindChat: 'Chat',
  kindEmbedding: 'Embedding',
};

const zh: typeof en = {
  selectModels: '选择要启用的模型',
  searchModels: '搜索模型...',
  noModels: '未找到模型',
  added: '已添加',
  manualModelLabel: '手动添加模型',
  manualModelPlaceholder: '如: glm-4.5-air',
  manualKindHint: '添加向量模型（如 qwen3-embedding-8b）请选「向量」，用于向量记忆系统。',
  addModel: '添加',
  kindChat: '对话',
  kindEmbedding: '向量',
};

export const PICKER_TEXT = { en, zh };
