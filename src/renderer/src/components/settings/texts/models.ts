/**
 * Supplies the words for the model panel: the threshold for compacting a conversation, the two
 * empty states and the managed models.
 */
const en = {
  compactThresholdTitle: 'Auto-Compact Threshold',
  compactThresholdDesc:
    "Automatically compact conversation history when token usage reaches this value, or when the model's context is nearly full. Lower values save costs; higher values preserve more context.",
  compactThresholdCustom: 'Custom',
  compactThresholdCustomHint: 'Enter token count (e.g. 150000)',
  noModels: 'No models configured. Click "Add Models" to get started.',
  noProviders: 'No models yet. Add a provider under "Providers" first.',
  managedTitle: 'Marigrove Managed Models',
  managedDesc: 'Built-in model service (no API key needed). Sign in to unlock.',
};

/**
 * The two empty states point to different steps and should not be merged: noModels sends the
 * reader to the "Add Models" button, noProviders to the providers, which have to exist first. Each
 * quotes a label of the interface, so renaming that label means changing the hint in both
 * languages.
 */
const zh: typeof en = {
  compactThresholdTitle: '自动压缩阈值',
  compactThresholdDesc:
    '对话 token 用量达到此值，或模型上下文将满时，自动压缩历史。值越低越省钱，值越高保留越多上下文。',
  compactThresholdCustom: '自定义',
  compactThresholdCustomHint: '输入 token 数量（例如 150000）',
  noModels: '尚未配置模型。点击"添加模型"开始。',
  noProviders: '尚未配置模型。请先在「供应商」中添加供应商。',
  managedTitle: 'Marigrove 托管模型',
  managedDesc: '内置模型服务（无需 API 密钥）。登录账号后即可解锁。',
};

/**
 * Exported as one pair, so that a reader changes language by choosing the other half and keeps the
 * same keys.
 */
export const MODELS_TEXT = { en, zh };
