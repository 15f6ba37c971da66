/**
 * Shows a diff line by line, marking each by its prefix alone.
 */
type LineKind = 'added' | 'removed' | 'hunk' | undefined;

/** Kind of a diff line by its prefix. */
function diffLineKind(line: string): LineKind {
  if (line.startsWith('@@')) return 'hunk';
  // The "+++" and "---" of file headers are excluded, so they get no kind.
  if (line.startsWith('+') && !line.startsWith('+++')) return 'added';
  if (line.startsWith('-') && !line.startsWith('---')) return 'removed';
  return undefined;
}

export function DiffView({ diff }: { diff: string }) {
  // A non-breaking space keeps the span of an empty line from collapsing.
  return (
    <pre className="diff-view">
      {diff.split('\n').map((line, index) => (
        <span key={index} data-kind={diffLineKind(line)}>
          {line || '\u00a0'}
        </span>
      ))}
    </pre>
  );
}
