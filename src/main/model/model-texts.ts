import type { Sentence } from '../settings/window-language';

export const readOnly = (tokens: number): Sentence => {
  const count = tokens.toLocaleString('en');
  return {
    en: `The model has read only ${count} tokens, and not the whole conversation. Raise the context length of its server (for Ollama: OLLAMA_CONTEXT_LENGTH).`,
    zh: `模型只读取了 ${count} 个 token，没有读到完整的对话。请调大其服务的上下文长度（Ollama：OLLAMA_CONTEXT_LENGTH）。`,
  };
};

export const CUT_OFF: Sentence = {
  en: 'The answer was cut off here, at its longest length. Write "Go on" for the rest.',
  zh: '回答已达到最大长度，在此处中断。发送「继续」可获取其余内容。',
};
