import { parse } from 'yaml';

/**
 * One text from the head of a SKILL.md. Skills come from many hands: most write plain lines that are no proper YAML
 * ("description: Use when: …, #1"), others quote, fold or continue their texts. A plain line counts as it stands.
 */
export function readSkillProperty(text: string, key: string): string {
  const head = /^\uFEFF?---[ \t]*\r?\n([\s\S]*?)^---[ \t]*$/m.exec(text)?.[1] ?? '';
  const lines = head.split(/\r?\n/);
  const start = lines.findLastIndex((line) => line.startsWith(`${key}:`));
  if (start === -1) return '';

  const value = (lines[start] ?? '').slice(key.length + 1).trim();
  const next = lines.findIndex((line, index) => index > start && /^\S/.test(line));
  const entry = lines
    .slice(start, next === -1 ? undefined : next)
    .join('\n')
    .trimEnd();
  if (!/^["'|>]/.test(value) && !entry.includes('\n')) return value;
  try {
    const parsed: unknown = parse(entry, { schema: 'failsafe' })[key]; // keeps numbers and dates as they are written
    return typeof parsed === 'string' ? parsed.trim() : value;
  } catch {
    return value;
  }
}
