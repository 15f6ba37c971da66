/*
 * Draws a grey placeholder while a file is read, shaped like Markdown or like code by the
 * extension of its path.
 */
import { MarkdownSkeleton } from '../markdown/MarkdownSkeleton';
import { isMarkdownPath } from './file-language';

/** Line widths in twelfths and indents in steps; together they look like code. */
const WIDTHS = [5, 7, 4, 9, 6, 11, 8, 3, 6, 10, 7, 4, 8, 5, 3];
const INDENTS = [0, 0, 1, 1, 2, 2, 2, 1, 1, 2, 3, 2, 1, 1, 0];

/**
 * Without a path the code shape is drawn.
 */
export const FilePreviewSkeleton = ({ filePath }: { filePath?: string }) =>
  filePath && isMarkdownPath(filePath) ? <MarkdownSkeleton /> : <CodeSkeleton />;

export function CodeSkeleton() {
  return (
    <div className="animate-pulse font-mono text-xs select-none" aria-hidden>
      {WIDTHS.map((width, line) => (
        <div key={line} className="flex h-6 items-center gap-4">
          <span className="w-6 text-right text-faint">{line + 1}</span>
          <div
            className="h-3 rounded-xs bg-secondary"
            style={{ width: `${(width / 12) * 100}%`, marginLeft: `${INDENTS[line]! * 1.5}rem` }}
          />
        </div>
      ))}
    </div>
  );
}
