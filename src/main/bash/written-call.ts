import type { Language } from '../../shared/types/settings';
import { textOr } from '../../shared/values';

/**
 * Why a call that a model has written as text needs consent, and behind that the reason of its command. The model reads it as well:
 * told that the call was only written, it would send it as a real one.
 */
export const whyWrittenAsks = (
  own: Record<Language, string> = { en: '', zh: '' },
): Record<Language, string> => ({
  en: `The model may have taken this from something that it has read. Allow it only if it is what you want. ${own.en}`.trim(),
  zh: `此操作可能来自模型读过的内容，而不是你的要求。只有在这符合你的意愿时才允许。${own.zh}`,
});

/** Short values stand first, and the lines of long ones are indented, so that no text can pass for another argument. */
export function describeCall(name: string, args: Record<string, unknown>): string {
  const lines = Object.entries(args).map(
    ([key, value]) => `${key}: ${textOr(value, JSON.stringify(value)).replaceAll('\n', '\n    ')}`,
  );
  return [name, ...lines.toSorted((a, b) => a.length - b.length)].join('\n');
}
