import { gfm } from '@joplin/turndown-plugin-gfm';
import TurndownService from 'turndown';

const converter = new TurndownService({
  headingStyle: 'atx',
  bulletListMarker: '-',
  codeBlockStyle: 'fenced',
  emDelimiter: '*',
});
converter.use(gfm);
converter.remove(['script', 'style']);

export const htmlToMarkdown = (html: string): string => converter.turndown(html);
