import { ANY_CHIP } from './chips';

export interface Trigger {
  kind: 'skill' | 'mention';
  /** What stands between the trigger character and the caret. */
  query: string;
}

const TRIGGER_CHARACTERS = { skill: '/', mention: '@' } as const;

/**
 * At the start of a word, also behind an opening bracket or quote; in Chinese, which has no blanks, one may begin behind each
 * character. A straight quote opens only where a word may begin.
 */
const TRIGGER = /(?:^|[\s\p{Ps}\p{Pi}\p{Script=Han}\u3000-\u303f\uff01-\uff60])["']?([/@])([^\s/@]*)$/u;
/** So many characters before the caret hold any word that somebody types. */
const MAX_LENGTH = 100;

/** Finds the trigger ("/" or "@") that begins the word before the caret, and the query after it. */
export function findTrigger(textBeforeCursor: string): Trigger | null {
  const [, character, query = ''] = TRIGGER.exec(textBeforeCursor) ?? [];
  return character ? { kind: character === '/' ? 'skill' : 'mention', query } : null;
}

/** Text before the caret, back to at least the start of its last word. */
export const getTextBeforeCursor = (editor: Element): string =>
  textBeforeCursor(editor)
    .map(({ node, end }) => node.data.slice(0, end))
    .reverse()
    .join('');

/** Range from the trigger character to the caret, which the chosen entry replaces. */
export function findTriggerRange(editor: Element, { kind }: Trigger): Range | null {
  for (const { node, end } of textBeforeCursor(editor)) {
    const at = node.data.slice(0, end).lastIndexOf(TRIGGER_CHARACTERS[kind]);
    const range = getSelection()?.getRangeAt(0).cloneRange();
    if (at < 0 || !range) continue;
    range.collapse(true);
    range.setStart(node, at);
    return range;
  }
  return null;
}

/**
 * Text nodes from the caret backwards, up to one that contains a blank. Elements such as <br> are skipped; a chip ends the
 * search, because its label was not typed.
 */
function textBeforeCursor(editor: Element): { node: Text; end: number }[] {
  const selection = getSelection();
  if (!selection?.rangeCount) return [];
  const { startContainer, startOffset } = selection.getRangeAt(0);
  if (!editor.contains(startContainer)) return [];
  let node: Node | null = startContainer.childNodes[startOffset - 1] ?? startContainer;
  while (node !== startContainer && node.lastChild) node = node.lastChild;

  const texts: { node: Text; end: number }[] = [];
  let length = 0;
  const walker = document.createTreeWalker(editor);
  walker.currentNode = node;
  for (; node && !node.parentElement?.matches(ANY_CHIP); node = walker.previousNode()) {
    if (!(node instanceof Text)) continue;
    const end = node === startContainer ? startOffset : node.length;
    texts.push({ node, end });
    length += end;
    if (length > MAX_LENGTH || /\s/.test(node.data.slice(0, end))) break;
  }
  return texts;
}
