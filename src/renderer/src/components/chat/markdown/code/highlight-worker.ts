/*
 * Runs in a worker and answers each request with its id and the code as a tree of plain strings
 * and pieces with class names. The id lets the asker match answers to requests.
 */
import dockerfile from 'highlight.js/lib/languages/dockerfile';
import bat from 'highlight.js/lib/languages/dos';
import powershell from 'highlight.js/lib/languages/powershell';
import { common, createLowlight } from 'lowlight';

import type { HighlightRequest, MarkedCode } from './highlight-code';

const lowlight = createLowlight({ ...common, bat, dockerfile, powershell });
type Nodes = ReturnType<typeof lowlight.highlight>['children'];

addEventListener('message', ({ data: { id, code, language } }: MessageEvent<HighlightRequest>) => {
  postMessage({ id, marked: lowlight.registered(language) ? highlight(code, language) : [code] });
});

function highlight(code: string, language: string): MarkedCode {
  try {
    return read(lowlight.highlight(language, code).children);
  } catch {
    return [code]; // a grammar may stumble; the code is what matters
  }
}

const read = (nodes: Nodes): MarkedCode =>
  nodes.flatMap<MarkedCode[number]>((node) => {
    // Concatenating the strings in order gives the code back. Elements nest, so their children go
    // through the same function.
    if (node.type === 'text') return [node.value];
    if (node.type !== 'element') return [];
    // The class name may be a list, a single value or absent; wrapping and flattening covers all
    // three.
    return [{ look: [node.properties.className].flat().join(' '), children: read(node.children) }];
  });
