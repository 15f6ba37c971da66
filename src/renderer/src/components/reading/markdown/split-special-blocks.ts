import { CODE } from '../../../../../shared/code-in-text';
import { type TextOrCallout, extractCallouts } from './callout-text';

/** A part of a text, by the component that renders it. */
export type ContentSegment =
  | TextOrCallout
  | { type: 'echarts'; json: string }
  | { type: 'mermaid'; code: string };

// The length limit prevents slow backtracking in a text full of brackets.
const FOOTNOTE_MARK = /\[\^[^\]\n]{1,999}\]/;
const SPECIAL = String.raw`\x60{3}(?<language>echarts|mermaid)[^\S\n]*\n`;
/** A chart or a diagram, or any other code, which may show how to write one. */
const SPECIAL_FENCE_OR_CODE = new RegExp(
  String.raw`(?<!\x60)${SPECIAL}(?<body>[^]*?)\x60{3}|(?!(?:(?<![^\n])[ \t]*)?${SPECIAL.replace('?<language>', '?:')})(?:${CODE})`,
  'g',
);

/** Closes an open code fence at the end of a streaming text. */
export function preprocessStreamingMarkdown(text: string): string {
  let fences = 0;
  for (let at = text.indexOf('```'); at >= 0; at = text.indexOf('```', at + 3)) fences++;
  return fences % 2 === 1 ? `${text}\n\`\`\`` : text;
}

/** Whether a text holds "[^label]" or "^[a note]". */
export function hasFootnotes(text: string): boolean {
  const inline = text.indexOf('^[');
  return FOOTNOTE_MARK.test(text) || (inline >= 0 && text.indexOf(']', inline + 3) >= 0);
}

/** Splits a text into charts, diagrams, callouts and the Markdown between them. */
export function splitSpecialBlocks(text: string): ContentSegment[] {
  if (!/```(?:echarts|mermaid)/.test(text)) return extractCallouts(text); // for speed, while a text is streaming
  const segments: ContentSegment[] = [];
  let end = 0;
  const takeTextTo = (start: number) => {
    if (start > end) segments.push(...extractCallouts(text.slice(end, start)));
  };
  for (const { 0: fence, index, groups: { language, body = '' } = {} } of text.matchAll(
    SPECIAL_FENCE_OR_CODE,
  )) {
    if (!language) continue;
    takeTextTo(index);
    segments.push(
      language === 'echarts'
        ? { type: 'echarts', json: body.trim() }
        : { type: 'mermaid', code: body.trim() },
    );
    end = index + fence.length;
  }
  takeTextTo(text.length);
  return segments.length > 0 ? segments : [{ type: 'markdown', content: text }];
}
