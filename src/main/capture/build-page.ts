import { parseHTML } from 'linkedom';
import { type DefaultTreeAdapterTypes, parse } from 'parse5';

import type { Page, PageElement } from './page-element';

/** The extraction takes eight times as long for twice the depth. Hardly any page has more than 50 levels. */
const MAX_DEPTH = 100;

/** The comment behind what a late part takes the place of. Any other one would only stand between two words. */
export const LATE_PART_END = '/$';

/**
 * Soft hyphens, with which no search finds a word, and a second alphabet that models read and no screen shows. Some flags end
 * with its letters.
 */
const UNSEEN_LETTERS = /(\u{1F3F4}[\u{E0000}-\u{E007F}]+)|[\u{AD}\u{E0000}-\u{E007F}]+/gu;
export const withoutUnseen = (text: string): string => text.replace(UNSEEN_LETTERS, '$1');

/** Builds the tree of a page as browsers do, however broken its HTML is. Of what is nested too deeply, only the text is left. */
export function buildPage(html: string): Page {
  const { document } = parseHTML('');
  type Waiting = { node: DefaultTreeAdapterTypes.Node; parent: PageElement; depth: number };
  const waiting: Waiting[] = [{ node: parse(html), parent: document as unknown as PageElement, depth: 0 }];
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const { node, depth } = next;
    let { parent } = next;
    if ('value' in node) parent.append(withoutUnseen(node.value));
    else if ('data' in node && node.data === LATE_PART_END) parent.append(document.createComment(node.data));
    else if ('tagName' in node && depth <= MAX_DEPTH) {
      const element = document.createElement(node.tagName);
      for (const { name, value } of node.attrs) element.setAttribute(name, withoutUnseen(value));
      parent = parent.appendChild(element);
    }
    if (!('childNodes' in node)) continue;
    for (const child of node.childNodes.toReversed()) waiting.push({ node: child, parent, depth: depth + 1 });
  }
  return document;
}
