import { memo, startTransition, useEffect, useRef, useState } from 'react';

import { type CodeLines, groupLines } from './code-lines';
import { getHighlighted, highlightCode } from './highlight-code';

/** How long colours wait for more code while it is being written; the longer the code, the longer. */
const pauseFor = (code: string) => 150 + code.length / 50;

interface HighlightedCodeProps {
  code: string;
  /** A name or a usual ending, as "typescript" or "ts"; code in an unknown language stays plain. */
  language: string;
}

/** The code with its colours, for a `pre`. The code is there at once, the colours come a moment later. */
export function HighlightedCode({ code, language }: HighlightedCodeProps) {
  const [colored, setColored] = useState(() => ({
    code,
    language,
    groups: getHighlighted(code, language),
  }));
  const latest = useRef({ code, language });
  const isAsking = useRef(false);

  useEffect(() => {
    latest.current = { code, language };
    const { groups, ...last } = colored;
    if (isAsking.current || (groups && last.code === code && last.language === language)) return;
    isAsking.current = true;
    const ask = async () => {
      const asked = latest.current;
      const found = await highlightCode(asked.code, asked.language).finally(() => {
        isAsking.current = false;
      });
      // What has not changed need not be drawn again.
      const merged = found.map((group, index) =>
        groups?.[index]?.text === group.text ? groups[index] : group,
      );
      startTransition(() => setColored({ ...asked, groups: merged }));
    };
    setTimeout(() => void ask().catch(() => {}), groups ? pauseFor(code) : 0);
  }, [code, language, colored]);

  return groupLines(code).map((text, index) => (
    <Lines
      key={index}
      text={text}
      colored={colored.language === language ? colored.groups?.[index] : undefined}
    />
  ));
}

const Lines = memo(function Lines({ text, colored }: { text: string; colored?: CodeLines }) {
  if (!colored || !text.startsWith(colored.text)) return <span className="code-lines">{text}</span>;
  return (
    <span className="code-lines">
      {colored.runs.map(([run, look], index) =>
        look ? (
          <span key={index} className={look}>
            {run}
          </span>
        ) : (
          run
        ),
      )}
      {text.slice(colored.text.length)}
    </span>
  );
});
