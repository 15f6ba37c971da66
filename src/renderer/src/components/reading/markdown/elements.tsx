import {
  type ComponentProps,
  type MouseEvent,
  type ReactNode,
  createContext,
  createElement,
  memo,
  useContext,
} from 'react';
import type { Components, ExtraProps } from 'react-markdown';

import { decodeAddress } from '../../../lib/decode-address';
import { openPage } from '../../../lib/open-outside';
import { isPictureFile } from '../../../lib/picture-files';
import { isEmbedAddress, readEmbedAddress } from '../obsidian-embed';
import { splitCalloutQuote } from './callout-quote';
import { parseObsidianCalloutText } from './callout-text';
import { CalloutCard } from './CalloutCard';
import { EChartsStreamBlock } from './charts/EChartsBlock';
import { MermaidBlock } from './charts/MermaidBlock';
import { CodeBlock } from './code/CodeBlock';
import { DiffView } from './code/DiffView';
import { readImageSize } from './images/image-size';
import { ImageInMarkdown } from './images/ImageInMarkdown';
import { readPictureAddress } from './images/picture-address';
import { isLocalImage } from './images/use-image-data';
import { WikiLink, type WikiLinkHandler, processHighlightChildren, wikiBasename } from './inline-text';
import { scrollToHeading } from './scroll-to-heading';
import { getBlockquoteTextContent, getTextContent } from './text-content';

export interface ReadingOptions {
  /** Vault path of the note that is shown; its images may be in the same folder. */
  activeFilePath?: string;
  /** Makes [[wiki links]] clickable; without it they stay as they are written. */
  onWikiLinkClick?: WikiLinkHandler;
  /** Opens the web's links in the window; without it the system's browser does. */
  onOpenWebPreview?: (url: string) => void;
}

export const ReadingContext = createContext<ReadingOptions>({});

/** The labels of a text's footnotes in the order of their numbers. */
export const NoteOrderContext = createContext('');

/** React components for the elements of parsed Markdown; all others render as plain HTML elements. */
export const ELEMENTS: Components = {
  pre: ({ children }) => children,
  code: Code,
  a: Link,
  blockquote: Quote,
  img: Picture,
  input: ({ node: _node, ...box }) => <input {...box} className="ui-checkbox" />, // checkbox of a task
  // The browser finds the direction of a list or a table, which decides at which edge it begins.
  ul: ({ node: _node, ...list }) => <ul {...list} dir="auto" />,
  ol: ({ node: _node, ...list }) => <ol {...list} dir="auto" />,
  table: ({ node: _node, ...table }) => (
    <div className="table-scroll">
      <table {...table} dir="auto" />
    </div>
  ),
  ...Object.fromEntries(['p', 'li', 'strong', 'em', 'del', 'h1', 'h2', 'h3', 'h4', 'th'].map(withInlineText)),
  td: Cell,
};

/** Text up to this length does not wrap, however narrow its column could be. */
const SHORT_CELL = 12;

function withInlineText(tag: string) {
  // Drops `style`, which holds the alignment of table columns: all cells are left-aligned.
  const Element = ({ node: _node, style: _style, children, ...rest }: ComponentProps<'p'> & ExtraProps) =>
    createElement(tag, rest, useInlineText(children));
  return [tag, Element];
}

function Cell({ children }: ComponentProps<'td'>) {
  const isShort = getTextContent(children).length <= SHORT_CELL;
  return <td data-short={isShort || undefined}>{useInlineText(children)}</td>;
}

const useInlineText = (children: ReactNode): ReactNode =>
  processHighlightChildren(children, useContext(ReadingContext).onWikiLinkClick);

function Code({ className = '', children }: ComponentProps<'code'>) {
  const text = getTextContent(children);
  if (!className && !text.includes('\n')) return <code>{children}</code>;
  return <FencedCode language={className.replace('language-', '')} text={text.replace(/\n$/, '')} />;
}

/** Fenced code, rendered by its language as a diff, a diagram, a chart or highlighted code. */
export const FencedCode = memo(function FencedCode({ language, text }: { language: string; text: string }) {
  if (language.includes('diff')) return <DiffView diff={text} />;
  const [kind] = /^\w+/.exec(language) ?? [];
  if (kind === 'mermaid') return <MermaidBlock code={text} />;
  if (kind === 'echarts') return <EChartsStreamBlock jsonString={text} />;
  const [name = ''] = /[\w#+][\w#+.-]*/.exec(language) ?? []; // of "js{1,3}" and "{python}" as well
  return <CodeBlock lang={name} codeText={text} />;
});

function Link({ node: _node, href = '', children, ...rest }: ComponentProps<'a'> & ExtraProps) {
  const { onOpenWebPreview } = useContext(ReadingContext);
  const noteOrder = useContext(NoteOrderContext);
  const text = useInlineText(children);
  const label = 'data-footnote-ref' in rest && decodeAddress(href.replace(/^#.*?-fn-/, ''));
  const open = (event: MouseEvent) => {
    const isHeading = href.startsWith('#') && !document.getElementById(decodeAddress(href.slice(1)));
    if (!isHeading && !/^https?:/i.test(href)) return;
    event.preventDefault();
    if (isHeading) return void scrollToHeading(event.currentTarget.closest('.reading'), href.slice(1));
    if (onOpenWebPreview && !event.shiftKey && !event.metaKey && !event.ctrlKey) onOpenWebPreview(href);
    else void openPage(href);
  };
  return (
    <a href={href} {...rest} onClick={open}>
      {(label && noteOrder.split(' ').indexOf(label) + 1) || text}
    </a>
  );
}

function Quote({ children }: ComponentProps<'blockquote'>) {
  const { activeFilePath, onWikiLinkClick } = useContext(ReadingContext);
  const text = useInlineText(children);
  const callout = parseObsidianCalloutText(getBlockquoteTextContent(children));
  const parts = callout && splitCalloutQuote(children);
  if (!parts) return <blockquote dir="auto">{text}</blockquote>;
  const title = parts.title && processHighlightChildren(parts.title, onWikiLinkClick);
  return <CalloutCard {...callout} title={title} body={parts.body} activeFilePath={activeFilePath} />;
}

function Picture({ src, alt = '' }: ComponentProps<'img'>) {
  const { activeFilePath, onWikiLinkClick } = useContext(ReadingContext);
  if (typeof src !== 'string') return null;
  const address = readPictureAddress(src);
  const file = isEmbedAddress(address) ? readEmbedAddress(address) : address;
  if (!isLocalImage(address) || isPictureFile(file)) {
    return <ImageInMarkdown src={src} alt={alt} activeFilePath={activeFilePath} />;
  }
  const name = (!readImageSize(alt) && alt) || wikiBasename(file);
  return onWikiLinkClick ? <WikiLink link={`${file}|${name}`} onOpen={onWikiLinkClick} /> : name;
}
