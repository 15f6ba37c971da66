import { memo, startTransition, useEffect, useRef, useState } from 'react';

import { useIsGrowing } from '../growing';
import { type CodeLines, groupLines } from './code-lines';
import { getHighlighted, highlightCode, keepHighlighted } from './highlight-code';

/** Throttles the syntax highlighting while code is streaming: pause in milliseconds, longer for longer code. */
const throttleMs = (code: string) => 150 + code.length / 50;

interface HighlightedCodeProps {
  code: string;
  /** Name or common file extension, as "typescript" or "ts"; code in an unknown language stays plain. */
  language: string;
}

/** Code with syntax highlighting, for a `pre`. The plain text shows at once, the colours follow from a worker. */
export function HighlightedCode({ code, language }: HighlightedCodeProps) {
  const [colored, setColored] = useState(() => ({
    code,
    language,
    groups: getHighlighted(code, language),
  }));
  const latest = useRef({ code, language });
  const isAsking = useRef(false);
  const isGrowing = useIsGrowing();

  useEffect(() => {
    latest.current = { code, language };
    const { groups, ...last } = colored;
    if (isAsking.current) return;
    if (groups && last.code === code && last.language === language) {
      if (!isGrowing) keepHighlighted(code, language, groups);
      return;
    }
    isAsking.current = true;
    const ask = async () => {
      const asked = latest.current;
      const found = await highlightCode(asked.code, asked.language).finally(() => {
        isAsking.current = false;
      });
      // Reuses unchanged groups, so that memo skips their render.
      const merged = found.map((group, index) =>
        groups?.[index]?.text === group.text ? groups[index] : group,
      );
      startTransition(() => setColored({ ...asked, groups: merged }));
    };
    setTimeout(() => void ask().catch(() => {}), groups ? throttleMs(code) : 0);
  }, [code, language, colored, isGrowing]);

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
