import { type ReactNode, useEffect, useRef, useState } from 'react';

import { type MarkedCode, getHighlighted, highlightCode } from './highlight-code';

/** Colours that follow code which is still being written; the longer it is, the less often. */
const pauseFor = (code: string) => 150 + code.length / 50;

interface HighlightedCodeProps {
  code: string;
  /** A name or a usual ending, as "typescript" or "ts"; code in an unknown language stays plain. */
  language: string;
}

/** The code with its colours, for a `pre`. It is there at once, the colours a moment later. */
export function HighlightedCode({ code, language }: HighlightedCodeProps): ReactNode {
  const [done, setDone] = useState<{ code: string; language: string; marked: MarkedCode } | null>(() => {
    const marked = getHighlighted(code, language);
    return marked ? { code, language, marked } : null;
  });
  const latest = useRef({ code, language });
  const isAsking = useRef(false);

  useEffect(() => {
    latest.current = { code, language };
    if (isAsking.current || (done?.code === code && done.language === language)) return;
    isAsking.current = true;
    const ask = async () => {
      const asked = latest.current;
      const marked = await highlightCode(asked.code, asked.language);
      isAsking.current = false;
      setDone({ ...asked, marked });
    };
    setTimeout(() => void ask().catch(() => {}), done && code.startsWith(done.code) ? pauseFor(code) : 0);
  }, [code, language, done]);

  if (!done || done.language !== language || !code.startsWith(done.code)) return code;
  return [...drawMarked(done.marked), code.slice(done.code.length)];
}

const drawMarked = (marked: MarkedCode): ReactNode[] =>
  marked.map((piece, index) =>
    typeof piece === 'string' ? (
      piece
    ) : (
      <span key={index} className={piece.look}>
        {drawMarked(piece.children)}
      </span>
    ),
  );
