import { Children, cloneElement, isValidElement, type ReactElement, type ReactNode } from 'react';

const MARK = /^\s*\[![\w-]+\][+-]?[^\S\n]*/;

type Parent = ReactElement<{ children?: ReactNode; node?: { tagName?: string } }>;

/**
 * Splits a rendered quote that is a callout, "[!tip]- Title" with more lines below, and keeps links, lists and all other
 * formatting. Returns null when the text is code, for example.
 */
export function splitCalloutQuote(quote: ReactNode): { title: ReactNode; body: ReactNode } | null {
  const [first, ...rest] = Children.toArray(quote).filter((block) => block !== '\n');
  if (!isParagraph(first)) return null;
  const pieces = Children.toArray(first.props.children);
  const [mark] = (typeof pieces[0] === 'string' && MARK.exec(pieces[0])) || [];
  if (mark === undefined) return null;
  pieces[0] = (pieces[0] as string).slice(mark.length);

  const at = pieces.findIndex((piece) => typeof piece === 'string' && piece.includes('\n'));
  if (at < 0) return { title: someOf(pieces), body: someOf(rest) };
  const line = pieces[at] as string;
  const end = line.indexOf('\n');
  const title = [...pieces.slice(0, at), line.slice(0, end)].filter((piece) => !isLineBreak(piece));
  const below = [line.slice(end + 1), ...pieces.slice(at + 1)];
  return { title: someOf(title), body: [cloneElement(first, { key: 'first' }, ...below), ...rest] };
}

const isParagraph = (node: ReactNode): node is Parent =>
  isValidElement<Parent['props']>(node) && node.props.node?.tagName === 'p';

const isLineBreak = (node: ReactNode): boolean => isValidElement(node) && node.type === 'br';

/** Nothing in place of an empty list. */
const someOf = (nodes: ReactNode[]): ReactNode => (nodes.some((node) => node !== '') ? nodes : '');
