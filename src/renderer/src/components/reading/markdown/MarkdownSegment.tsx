/*
 * Renders one piece of Markdown as a list of memoized blocks. The text has its formulas and
 * footnotes prepared, is cut up, and is then divided by gatherReferences into body blocks and one
 * block of notes. A body block goes to FencedCode, LongTable or Block; Block is where the Markdown
 * parser runs, and LongTable uses it too, once for each group of rows. Reading options and the
 * note order travel through contexts, so the props of Block stay strings, booleans and constants
 * that memo can compare.
 */
import { memo, useId, useMemo, useState } from 'react';
import Markdown, { type Components, type Options } from 'react-markdown';

import { useText } from '../../../lib/language';
import { MARKDOWN_PLUGINS } from '../../../lib/markdown-plugins';
import { LongText } from '../../ui/LongText';
import { endBareAddresses } from './bare-addresses';
import { makeCutter } from './cut-into-blocks';
import { ELEMENTS, FencedCode, NoteOrderContext, ReadingContext, type ReadingOptions } from './elements';
import { filterAddress } from './filter-address';
import { preprocessObsidianFootnotes } from './footnotes';
import { keepFormulas } from './formulas';
import { gatherReferences } from './gather-references';
import { GrowingContext, useIsGrowing } from './growing';
import { bracketSpacedPictures } from './images/picture-address';
import { isTooComplex } from './is-too-complex';
import { keepLines } from './keep-lines';
import { keepNumbers } from './keep-numbers';
import { keepNotes, keepText, tidyHtml } from './tree-changes';
import { FIRST_ITEMS_OF_NOTE, useProgressiveList } from './use-progressive-list';

interface MarkdownSegmentProps extends ReadingOptions {
  content: string;
}

/** Renders Markdown block by block, for performance: while a text is streaming, only its last blocks render again. */
export const MarkdownSegment = memo(function MarkdownSegment({
  content,
  activeFilePath,
  onWikiLinkClick,
  onOpenWebPreview,
}: MarkdownSegmentProps) {
  const isGrowing = useIsGrowing();
  const idPrefix = `${useId()}-`; // unique ids, so that footnotes of different texts do not link to each other
  // One cutter stays with the component across renders, which also keeps it from invalidating the
  // memo below.
  const [cut] = useState(makeCutter);
  // Line ends are unified first, so the later steps meet only "\n"; formulas and footnotes are
  // handled on the whole text, before the cut.
  const { body, notes, noteOrder } = useMemo(
    () => gatherReferences(cut(preprocessObsidianFootnotes(keepFormulas(content.replace(/\r\n?/g, '\n'))))),
    [cut, content],
  );
  // The object keeps its identity while only the content changes; a new one would render every
  // reader of the context again.
  const reading = useMemo(
    () => ({ activeFilePath, onWikiLinkClick, onOpenWebPreview }),
    [activeFilePath, onWikiLinkClick, onOpenWebPreview],
  );
  // The growing mark below compares with body.length, not blocks.length: while the list shows
  // fewer blocks than the body has, no block counts as the growing one.
  const blocks = useProgressiveList(body, activeFilePath ? FIRST_ITEMS_OF_NOTE : undefined);
  return (
    <ReadingContext value={reading}>
      <NoteOrderContext value={noteOrder}>
        {blocks.map(({ text, code, table }, index) => (
          <GrowingContext key={index} value={isGrowing && index === body.length - 1}>
            {code && <FencedCode {...code} />}
            {table && <LongTable {...table} idPrefix={idPrefix} />}
            {!code && !table && <Block text={text} idPrefix={idPrefix} />}
          </GrowingContext>
        ))}
        {notes && <Block text={notes} idPrefix={idPrefix} isNotes />}
      </NoteOrderContext>
    </ReadingContext>
  );
});

const FIRST_GROUPS = 4;
/**
 * Each group is parsed as a table of its own, with the head that the table syntax requires.
 * Dropping its table element puts the rows directly into the one table of LongTable.
 */
const HEAD_AND_ROWS: Components = { ...ELEMENTS, table: ({ children }) => children };
/**
 * For the groups after the first: with three groups the head is parsed three times but shown once.
 */
const ROWS: Components = { ...HEAD_AND_ROWS, thead: () => null };

/** One table, whose rows are parsed in groups. */
function LongTable({ head, groups, idPrefix }: { head: string; groups: string[]; idPrefix: string }) {
  return (
    <div className="table-scroll">
      <table dir="auto">
        {useProgressiveList(groups, FIRST_GROUPS).map((rows, index) => (
          <Block
            key={index}
            text={head + rows}
            idPrefix={idPrefix}
            elements={index === 0 ? HEAD_AND_ROWS : ROWS}
          />
        ))}
      </table>
    </div>
  );
}

interface BlockProps {
  text: string;
  idPrefix: string;
  isNotes?: boolean;
  elements?: Components;
}

const REMARK: Options['remarkPlugins'] = [...MARKDOWN_PLUGINS, keepLines, keepNumbers];
const NOTE_TEXTS = {
  en: { footnoteLabel: 'Footnotes' },
  zh: {
    footnoteLabel: '脚注',
    // The index counts from 0 and the repeat from 1, so the second reference to the first note
    // gives "返回引用处 1-2".
    footnoteBackLabel: (index: number, again: number) =>
      `返回引用处 ${index + 1}${again > 1 ? `-${again}` : ''}`,
  },
};
const REHYPE_TEXT: Options['rehypePlugins'] = [tidyHtml, keepText];
const REHYPE_NOTES: Options['rehypePlugins'] = [tidyHtml, keepNotes];

/**
 * Both exits come before the parser: blank text renders nothing, and text that is too complex is
 * shown unparsed.
 */
const Block = memo(function Block({ text, idPrefix, isNotes = false, elements = ELEMENTS }: BlockProps) {
  const noteTexts = useText(NOTE_TEXTS);
  if (!text.trim()) return null; // the parser takes its time even for empty lines
  if (isTooComplex(text)) return <LongText className="garble">{text}</LongText>;
  return (
    <Markdown
      remarkPlugins={REMARK}
      remarkRehypeOptions={{ clobberPrefix: idPrefix, ...noteTexts }}
      rehypePlugins={isNotes ? REHYPE_NOTES : REHYPE_TEXT}
      components={elements}
      urlTransform={filterAddress}
    >
      {endBareAddresses(bracketSpacedPictures(text))}
    </Markdown>
  );
});
