/** Vector sizes by the endpoint's name of the model, for models whose settings do not tell theirs. */
export const KNOWN_EMBEDDING_MODELS: Record<string, { dims: number; label: string }> = {
  'doubao-embedding-large-text-240915': { dims: 4096, label: '豆包 Embedding Large (4096d)' },
  'openai/text-embedding-3-small': { dims: 1536, label: 'OpenAI 3-small (1536d)' },
  'openai/text-embedding-3-large': { dims: 3072, label: 'OpenAI 3-large (3072d)' },
  'embedding-3': { dims: 2048, label: '智谱 embedding-3 (2048d)' },
  'qwen/qwen3-embedding-8b': { dims: 4096, label: 'Qwen3 Emb 8B (4096d)' },
};

/** Used where the size cannot be found out. */
export const DEFAULT_EMBEDDING_DIMS = 1536;
