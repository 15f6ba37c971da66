import { parse } from 'yaml';

/**
 * Reads a property from the front matter of a SKILL.md. Many skills contain plain lines that are invalid YAML
 * ("description: Use when: …, #1"), so a single line without quotes is taken literally. Anything else is parsed as
 * YAML.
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
