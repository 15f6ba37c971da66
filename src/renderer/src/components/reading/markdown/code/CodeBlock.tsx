/*
 * Frames code with a caption for its language and a button that copies it. The button copies
 * `codeText` even when `children` replace what is displayed.
 */
import { Check, Copy } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';

import { useText } from '../../../../lib/language';
import { HighlightedCode } from './HighlightedCode';

const COPIED_MS = 2000;
const TEXT = { en: { copy: 'Copy code', copied: 'Copied' }, zh: { copy: '复制代码', copied: '已复制' } };

interface CodeBlockProps {
  /** Empty when none was named. */
  lang: string;
  codeText: string;
  /** "language-" and the full name, where `lang` is only the beginning of it, as with "c++". */
  className?: string;
  /** The rendered code; by default with syntax highlighting. */
  children?: ReactNode;
}

export function CodeBlock({ lang, codeText, className = `language-${lang}`, children }: CodeBlockProps) {
  // With `lang` "c" and the class "language-c++", the caption reads "C" but the highlighter gets
  // "c++". An empty `lang` gives an empty language and the caption "CODE".
  const language = className.replace('language-', '').toLowerCase();
  return (
    <figure className="code-block">
      <figcaption>
        {lang.toUpperCase() || 'CODE'}
        <CopyButton text={codeText} />
      </figcaption>
      <pre>
        <code className={`hljs ${className}`}>
          {children ?? <HighlightedCode code={codeText} language={language} />}
        </code>
      </pre>
    </figure>
  );
}

function CopyButton({ text }: { text: string }) {
  const words = useText(TEXT);
  const [copied, setCopied] = useState(false);
  // Another click while `copied` is true changes no state, so it does not extend the time. The
  // cleanup stops the timer if the button disappears first.
  useEffect(() => {
    if (!copied) return;
    const timer = setTimeout(() => setCopied(false), COPIED_MS);
    return () => clearTimeout(timer);
  }, [copied]);
  // When the clipboard refuses, the empty handler swallows the rejection and the button stays as
  // it was.
  const copy = () =>
    void navigator.clipboard.writeText(text).then(
      () => setCopied(true),
      () => {},
    );
  return (
    <button type="button" className="copy-button" data-copied={copied || undefined} onClick={copy}>
      {copied ? <Check /> : <Copy />}
      {copied ? words.copied : words.copy}
    </button>
  );
}
