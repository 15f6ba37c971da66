/**
 * Holds the wording of two dialogs, one that edits a model and one that adds models from a
 * provider, as an English and a Chinese object each. The English object sets the type of the
 * Chinese one, and each exported pair is indexed by language. Entries that contain a number or
 * typed text are functions, so each language can put it where its word order needs it.
 */
const editEnglish = {
  edit: 'Edit Model',
  displayName: 'Display Name',
  displayPlaceholder: 'e.g., Claude Sonnet, DeepSeek R1',
  role: 'Role',
  primary: 'Primary',
  secondary: 'Secondary',
  contextWindow: 'Context Window (tokens)',
  contextWindowPlaceholder: 'e.g., 128000 (leave empty for default)',
  // `typed` arrives as it stands in the field and `meant` already formatted, so 128 is answered
  // with "Did you mean 128,000?".
  tooSmall: (typed: string, meant: string) =>
    `${typed} tokens are less than one message. Did you mean ${meant}?`,
  useMeant: (meant: string) => `Save ${meant}`,
  // Repeats the typed text unchanged, which gives "Keep 128" next to "Save 128,000".
  keepTyped: (typed: string) => `Keep ${typed}`,
  supportsVision: 'Supports Vision / Image Input',
  supportsVisionHint: 'Enable if this model can process images (e.g., GPT-4o, Claude Sonnet, Gemini)',
  kind: 'Model Type',
  kindChat: 'Chat',
  kindEmbedding: 'Embedding',
  kindEmbeddingHint: 'Embedding models serve the vector memory system (retrieval), not chat.',
  embeddingDims: 'Embedding Dimensions',
  embeddingDimsPlaceholder: 'e.g., 4096 (leave empty to auto-detect on test)',
  embeddingDimsHint: 'Vector dimensions for the memory system.',
  cancel: 'Cancel',
  save: 'Save',
};

/**
 * A key missing here, or one that the English object lacks, is a compile error.
 */
const editChinese: typeof editEnglish = {
  edit: '编辑模型',
  displayName: '显示名称',
  displayPlaceholder: '如: Claude Sonnet, DeepSeek R1',
  role: '角色',
  primary: '主模型',
  secondary: '辅助模型',
  contextWindow: '上下文窗口 (tokens)',
  contextWindowPlaceholder: '如: 128000（留空使用默认值）',
  // The parameters take their types from the English function.
  tooSmall: (typed, meant) => `${typed} 个 token 连一条消息都放不下。是否应为 ${meant}？`,
  useMeant: (meant) => `保存为 ${meant}`,
  keepTyped: (typed) => `保留 ${typed}`,
  supportsVision: '支持视觉 / 图片输入',
  supportsVisionHint: '模型能处理图片时开启（如 GPT-4o、Claude Sonnet、Gemini）',
  kind: '模型类型',
  kindChat: '对话',
  kindEmbedding: '向量',
  kindEmbeddingHint: '向量模型用于向量记忆系统（检索召回），不参与对话。',
  embeddingDims: '向量维度',
  embeddingDimsPlaceholder: '如: 4096（留空测试连接时自动探测）',
  embeddingDimsHint: '记忆系统使用的向量维度。',
  cancel: '取消',
  save: '保存',
};

/** The texts of the dialog that edits a model. */
export const MODEL_EDIT_TEXT = { en: editEnglish, zh: editChinese };

/**
 * `noList` is for an answer that arrived but was empty, `fetchFailed` for a failure that
 * `describeFailure` has no words for.
 */
const fetchEnglish = {
  title: 'Add Models from Provider',
  selectProvider: 'Select Provider',
  fetching: 'Fetching models...',
  fetch: 'Fetch models',
  fetchFailed: 'Failed to fetch models',
  noProviders: 'No providers configured',
  noList: 'This provider sent no list of models. Test its key with "Edit", or add a model by its ID.',
  cancel: 'Cancel',
  add: 'Add Selected',
  // The count is part of this text, while the dialog itself appends it to `add`, as in "Add
  // Selected (1)".
  selected: (count: number) => `${count} selected`,
};

const fetchChinese: typeof fetchEnglish = {
  title: '从供应商添加模型',
  selectProvider: '选择供应商',
  fetching: '获取模型列表...',
  fetch: '获取模型列表',
  fetchFailed: '获取模型列表失败',
  noProviders: '未配置供应商',
  noList: '此供应商没有返回模型列表。可在「编辑」中测试 API Key，或按模型 ID 手动添加。',
  cancel: '取消',
  add: '添加选中',
  selected: (count) => `已选 ${count} 个`,
};

/** The texts of the dialog that adds models from a provider. */
export const MODEL_FETCH_TEXT = { en: fetchEnglish, zh: fetchChinese };
