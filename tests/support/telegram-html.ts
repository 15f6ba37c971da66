/**
 * Checks and strips the tags in one pass, with a stack of the open ones, and decodes the entities
 * in a second. The order matters: an escaped angle bracket becomes plain text and is never taken
 * for a tag.
 */
const TAGS = ['b', 'strong', 'i', 'em', 'u', 'ins', 's', 'strike', 'del', 'a', 'code', 'pre', 'blockquote'];
const ENTITIES: Record<string, string> = { '&lt;': '<', '&gt;': '>', '&amp;': '&', '&quot;': '"' };

/**
 * Reads a text with parse mode "HTML" as strictly as Telegram does. Returns what people read, or throws the reason for
 * which the message is refused.
 */
export function readTelegramHtml(html: string): string {
  const open: string[] = [];
  const text = html.replace(
    /<(\/?)([^\s>]*)([^>]*)(>?)/g,
    (_, slash: string, name: string, rest: string, end) => {
      // The closing bracket is optional in the pattern, so a lone opening bracket also matches and
      // is refused here.
      if (!end) throw refusal('Unclosed start tag');
      if (slash) {
        // Only the innermost open tag may be closed: after b and then i, an end tag for b takes i
        // from the stack and is refused.
        const expected = open.pop();
        if (expected === name) return '';
        throw refusal(
          expected
            ? `Unmatched end tag, expected "</${expected}>", found "</${name}>"`
            : 'Unexpected end tag',
        );
      }
      if (!TAGS.includes(name)) throw refusal(`Unsupported start tag "${name}"`);
      if (!/^(\s+[\w-]+="[^"]*")*\s*$/.test(rest)) throw refusal(`Expected equal sign in the tag "${name}"`);
      open.push(name);
      return '';
    },
  );
  if (open.length > 0) throw refusal(`Can't find end tag corresponding to start tag "${open.at(-1)}"`);
  return text.replace(/&(lt|gt|amp|quot);/g, (entity) => ENTITIES[entity] ?? entity);
}

const refusal = (problem: string) => new Error(`Bad Request: can't parse entities: ${problem}`);
