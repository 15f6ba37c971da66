import type { Options } from 'react-markdown';
import remarkCjkFriendly from 'remark-cjk-friendly';
import remarkGfm from 'remark-gfm';

import { keepTimesSigns } from './times-signs';

/** How all Markdown reads here. Only "~~" strikes a text out: "5~10 minutes, then 3~5" are ranges, above all in Chinese. */
export const MARKDOWN_PLUGINS: NonNullable<Options['remarkPlugins']> = [
  [remarkGfm, { singleTilde: false }],
  remarkCjkFriendly,
  keepTimesSigns,
];
