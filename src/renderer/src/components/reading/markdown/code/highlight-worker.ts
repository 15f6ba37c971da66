import dockerfile from 'highlight.js/lib/languages/dockerfile';
import bat from 'highlight.js/lib/languages/dos';
import powershell from 'highlight.js/lib/languages/powershell';
import { common, createLowlight } from 'lowlight';

import { type CodeRun, groupRuns } from './code-lines';
import type { HighlightRequest } from './highlight-code';

const lowlight = createLowlight({ ...common, bat, dockerfile, powershell });
type Nodes = ReturnType<typeof lowlight.highlight>['children'];

addEventListener('message', ({ data: { code, language } }: MessageEvent<HighlightRequest>) => {
  postMessage(groupRuns(highlight(code, language)));
});

postMessage('ready');

function highlight(code: string, language: string): CodeRun[] {
  try {
    return readRuns(lowlight.highlight(language, code).children, '');
  } catch {
    return [[code, '']]; // an unknown language, or an error in a grammar: plain text
  }
}

const readRuns = (nodes: Nodes, look: string): CodeRun[] =>
  nodes.flatMap<CodeRun>((node) => {
    if (node.type === 'text') return [[node.value, look]];
    if (node.type !== 'element') return [];
    return readRuns(node.children, [look, node.properties.className].flat().join(' ').trim());
  });
