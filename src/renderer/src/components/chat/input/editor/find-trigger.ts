import { ANY_CHIP } from './chips';

export interface Trigger {
  kind: 'skill' | 'mention';
  /** What stands between the trigger character and the caret. */
  query: string;
  /**
   * True when it is more likely text than a command: directly after other characters, as in "和/或", and after a blank or
   * a sign, as in "@Anna, hello". Then only what has the query in its name is offered.
   */
  mayBeText: boolean;
}

const TRIGGER_CHARACTERS = { skill: '/', mention: '@' } as const;

/**
 * Anchored at the start for performance: a regex for the last word itself would backtrack from each letter of a long
 * one.
 */
const UP_TO_LAST_BLANK = /^[^]*\s/;
const SKILL = /(?<![\p{Script=Latin}\p{M}\d~.+#*])\/([\w\u4e00-\u9fff\u00c0-\u024f-]*)$/u;
const AT_SIGN = /(?<![\p{Script=Latin}\p{M}\d])@$/u;
const WORD = /^[\p{L}\p{M}\p{N}_]*$/u;
/** Of the name of a note that one types. */
const MAX_LENGTH = 100;

/**
 * Finds the trigger ("/" or "@") before the caret, and the query after it. A skill is one word; the name of a note may
 * have blanks. There is no trigger inside a URL, nor directly after a Latin letter or a digit, as in "yes/no", "12/30" or
 * an e-mail address, nor in "~/Desktop" or "C++/C".
 */
export function findTrigger(textBeforeCursor: string): Trigger | null {
  const word = lastWord(textBeforeCursor);
  if (word.includes('://')) return null;
  const skill = SKILL.exec(word);
  if (skill) return { kind: 'skill', query: skill[1] ?? '', mayBeText: skill.index > 0 };

  const at = textBeforeCursor.lastIndexOf('@') + 1;
  const query = textBeforeCursor.slice(at).replace(/\s/g, ' ');
  const before = lastWord(textBeforeCursor.slice(0, at));
  if (!AT_SIGN.test(before) || before.includes('://') || query.startsWith(' ') || query.length > MAX_LENGTH)
    return null;
  return { kind: 'mention', query, mayBeText: before !== '@' || !WORD.test(query) };
}

const lastWord = (text: string): string => text.replace(UP_TO_LAST_BLANK, '');

/** Text before the caret, back to at least the start of its last word or of the name of a note. */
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
 * Text nodes from the caret backwards, up to one that contains a blank and lies far enough away. Elements such as <br>
 * are skipped; a chip ends the search, because its label was not typed.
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
    if (length > MAX_LENGTH && /\s/.test(node.data.slice(0, end))) break;
  }
  return texts;
}
