/*
 * Highlights code in a web worker, off the thread that draws the page. After setting up its
 * grammars it posts "ready" once, then answers each request with a single message: the code as
 * runs of text with their class names, grouped by `groupRuns`. Replies carry no identifier, so a
 * sender can match them to requests only by their order.
 */
import clojure from 'highlight.js/lib/languages/clojure';
import cmake from 'highlight.js/lib/languages/cmake';
import dart from 'highlight.js/lib/languages/dart';
import dockerfile from 'highlight.js/lib/languages/dockerfile';
import bat from 'highlight.js/lib/languages/dos';
import elixir from 'highlight.js/lib/languages/elixir';
import fsharp from 'highlight.js/lib/languages/fsharp';
import groovy from 'highlight.js/lib/languages/groovy';
import haskell from 'highlight.js/lib/languages/haskell';
import julia from 'highlight.js/lib/languages/julia';
import latex from 'highlight.js/lib/languages/latex';
import matlab from 'highlight.js/lib/languages/matlab';
import nginx from 'highlight.js/lib/languages/nginx';
import powershell from 'highlight.js/lib/languages/powershell';
import scala from 'highlight.js/lib/languages/scala';
import { common, createLowlight } from 'lowlight';

import { type CodeRun, groupRuns } from './code-lines';
import type { HighlightRequest } from './highlight-code';

const lowlight = createLowlight({
  ...common,
  bat,
  clojure,
  cmake,
  dart,
  dockerfile,
  elixir,
  fsharp,
  groovy,
  haskell,
  julia,
  latex,
  matlab,
  nginx,
  powershell,
  scala,
});
// Both are highlighted with the XML grammar.
lowlight.registerAlias({ xml: ['vue', 'svelte'] });
type Nodes = ReturnType<typeof lowlight.highlight>['children'];

addEventListener('message', ({ data: { code, language } }: MessageEvent<HighlightRequest>) => {
  postMessage(groupRuns(highlight(code, language)));
});

// Posted after the listener is attached, so whoever waits for it can send code at once.
postMessage('ready');

function highlight(code: string, language: string): CodeRun[] {
  try {
    return readRuns(lowlight.highlight(language, code).children, '');
  } catch {
    return [[code, '']]; // an unknown language, or an error in a grammar: plain text
  }
}

/**
 * Flattens the tree depth first and passes the class names down, so text in a "b" element within
 * an "a" element gets the look "a b". `trim` removes the blank that an empty outer look leaves.
 */
const readRuns = (nodes: Nodes, look: string): CodeRun[] =>
  nodes.flatMap<CodeRun>((node) => {
    if (node.type === 'text') return [[node.value, look]];
    if (node.type !== 'element') return [];
    return readRuns(node.children, [look, node.properties.className].flat().join(' ').trim());
  });
