import { ANY_CHIP } from './chips';

export interface Trigger {
  kind: 'skill' | 'mention';
  /** What stands between the trigger character and the caret. */
  query: string;
  /** True directly after other characters, as in "和/或": it is more likely part of the text than a command. */
  isInsideWord: boolean;
}

const TRIGGER_CHARACTERS = { skill: '/', mention: '@' } as const;

/**
 * Anchored at the start for performance: a regex for the last word itself would backtrack from each letter of a long
 * one.
 */
const UP_TO_LAST_BLANK = /^[^]*\s/;
const SKILL = /(?<![\p{Script=Latin}\p{M}\d~.+#*])\/([\w\u4e00-\u9fff\u00c0-\u024f-]*)$/u;
const MENTION = /(?<![\p{Script=Latin}\p{M}\d])@([\p{L}\p{M}\p{N}_]*)$/u;

/**
 * Finds the trigger ("/" or "@") in the word before the caret, and the query after it. There is none inside a URL, nor
 * directly after a Latin letter or a digit, as in "yes/no", "12/30" or an e-mail address, nor in "~/Desktop" or "C++/C".
 */
export function findTrigger(textBeforeCursor: string): Trigger | null {
  const word = textBeforeCursor.replace(UP_TO_LAST_BLANK, '');
  if (word.includes('://')) return null;
  const skill = SKILL.exec(word);
  const match = skill ?? MENTION.exec(word);
  if (!match) return null;
  return { kind: skill ? 'skill' : 'mention', query: match[1] ?? '', isInsideWord: match.index > 0 };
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
 * Text nodes from the caret backwards, up to the first one that contains a blank. Elements such as <br> are skipped;
 * a chip ends the search, because its label was not typed.
 */
function textBeforeCursor(editor: Element): { node: Text; end: number }[] {
  const selection = getSelection();
  if (!selection?.rangeCount) return [];
  const { startContainer, startOffset } = selection.getRangeAt(0);
  if (!editor.contains(startContainer)) return [];
  let node: Node | null = startContainer.childNodes[startOffset - 1] ?? startContainer;
  while (node !== startContainer && node.lastChild) node = node.lastChild;

  const texts: { node: Text; end: number }[] = [];
  const walker = document.createTreeWalker(editor);
  walker.currentNode = node;
  for (; node && !node.parentElement?.matches(ANY_CHIP); node = walker.previousNode()) {
    if (!(node instanceof Text)) continue;
    const end = node === startContainer ? startOffset : node.length;
    texts.push({ node, end });
    if (/\s/.test(node.data.slice(0, end))) break;
  }
  return texts;
}
