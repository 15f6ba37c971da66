import { type ReactNode, isValidElement } from 'react';

/** Plain text of rendered React children. */
export const getTextContent = (node: ReactNode): string => joinTexts(node, '');

/** The plain text of a quote, each piece of it on a line of its own. */
export const getBlockquoteTextContent = (node: ReactNode): string => joinTexts(node, '\n');

function joinTexts(node: ReactNode, separator: string): string {
  if (typeof node === 'string' || typeof node === 'number') return String(node);
  if (Array.isArray(node)) {
    return node
      .map((child: ReactNode) => joinTexts(child, separator))
      .filter((text) => text !== '')
      .join(separator);
  }
  return isValidElement<{ children?: ReactNode }>(node) ? joinTexts(node.props.children, separator) : '';
}
