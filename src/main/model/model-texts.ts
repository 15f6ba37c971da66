/*
 * Holds the notices for answers that are not to be relied on as they stand, in English and
 * Chinese. The model stream appends them to the answer in the language of the window.
 */
import type { Sentence } from '../settings/window-language';

/**
 * A function, because the count differs by call. Both languages get English separators: 4096
 * becomes "4,096".
 */
export const readOnly = (tokens: number): Sentence => {
  const count = tokens.toLocaleString('en');
  return {
    en: `The model has read only ${count} tokens, and not the whole conversation. Raise the context length of its server (for Ollama: OLLAMA_CONTEXT_LENGTH).`,
    zh: `模型只读取了 ${count} 个 token，没有读到完整的对话。请调大其服务的上下文长度（Ollama：OLLAMA_CONTEXT_LENGTH）。`,
  };
};

/** "Go on" would begin the thoughts anew. */
export const ONLY_THOUGHTS: Sentence = {
  en: 'The thoughts of the model have filled the whole answer. Ask for a smaller part, or choose a model that thinks less.',
  zh: '模型的思考占满了整个回答。请缩小问题范围，或换一个思考较少的模型。',
};

/**
 * For an answer with some text; one of thoughts alone gets `ONLY_THOUGHTS`.
 */
export const CUT_OFF: Sentence = {
  en: 'The answer was cut off here, at its longest length. Write "Go on" for the rest.',
  zh: '回答已达到最大长度，在此处中断。发送「继续」可获取其余内容。',
};

export const NOT_WRITTEN: Sentence = {
  en: 'Nothing was written: the file holds a text that the model has not read. Ask it to read the file first.',
  zh: '没有写入：文件中有模型尚未读取的内容。请让它先读取该文件。',
};
