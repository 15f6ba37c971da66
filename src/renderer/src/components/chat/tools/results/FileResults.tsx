/*
 * Renders the answers of the tools that write, edit and list files. Each exported component hands
 * FileAnswer a function for the successful case. FileAnswer parses the result, deals with
 * unreadable and failed answers itself, and calls that function only with a record that has no
 * error. The fields are still unknown values at that point, so the functions turn them into text
 * or check their type before use.
 */
import { memo, type ReactNode, useMemo } from 'react';

import { describeFailure } from '../../../../../../shared/describe-failure';
import { isRecord, listOr } from '../../../../../../shared/values';
import { classNames } from '../../../../lib/class-names';
import { useLanguage } from '../../../../lib/language';
import { parseRecord, shownText } from '../../../../lib/read-result';
import { DoneLine, RawText } from '../ResultLines';
import { type ToolText, TOOL_TEXT } from '../tool-texts';

interface ResultProps {
  result: string;
}

/**
 * Only the boolean true in backedUp selects the wording for an overwritten file; without the field
 * the file is reported as created.
 */
export const WriteFileResult = memo(({ result }: ResultProps) => (
  <FileAnswer result={result}>
    {({ backedUp, path, bytesWritten }, text) => (
      <DoneLine>
        {backedUp === true ? text.overwritten : text.created}
        <Path>{path}</Path>
        <span className="text-xs text-muted-foreground">{text.bytes(shownText(bytesWritten))}</span>
      </DoneLine>
    )}
  </FileAnswer>
));

export const EditFileResult = memo(({ result }: ResultProps) => (
  <FileAnswer result={result}>
    {({ replacements, path }, text) => (
      <DoneLine>
        {text.replaced(shownText(replacements))}
        <Path>{path}</Path>
      </DoneLine>
    )}
  </FileAnswer>
));

export const ListFilesResult = memo(({ result }: ResultProps) => (
  <FileAnswer result={result}>
    {({ entries, truncated, total }, text) => {
      // Items that are not records are dropped, since each one is spread into the props of Entry.
      // The count in the heading is therefore the number of rows below it, while the total of a
      // truncated list comes from the answer.
      const shown = listOr(entries).filter(isRecord);
      return (
        <>
          <p className="text-xs text-muted-foreground">
            {text.entries(shown.length)}
            {truncated === true && text.cutOff(shownText(total))}
          </p>
          <ul className="mt-1.5 max-h-50 overflow-y-auto">
            {shown.map((entry, index) => (
              <Entry key={index} {...entry} />
            ))}
          </ul>
        </>
      );
    }}
  </FileAnswer>
));

interface FileAnswerProps extends ResultProps {
  /** Renders a successful result. */
  children: (answer: Record<string, unknown>, text: ToolText) => ReactNode;
}

/**
 * Text that does not parse as a record is shown as it came, so an unexpected answer stays
 * readable. The children function is called during this render and is not a component, so it must
 * not use hooks.
 */
function FileAnswer({ result, children }: FileAnswerProps) {
  const language = useLanguage();
  const answer = useMemo(() => parseRecord(result), [result]);
  if (!answer) return <RawText>{result}</RawText>;
  if (answer.error)
    return <p className="text-destructive">{describeFailure(shownText(answer.error), language)}</p>;
  return children(answer, TOOL_TEXT[language]);
}

const Path = ({ children }: { children: unknown }) => (
  <code className="min-w-0 text-xs break-all text-muted-foreground">{shownText(children)}</code>
);

/**
 * The fields arrive unchecked: anything but 'dir' is drawn as a file, a size that is not a number
 * is left out, and so is an empty date.
 */
function Entry({ type, name, size, modified }: Record<string, unknown>) {
  const isFolder = type === 'dir';
  return (
    <li className="flex h-5.5 items-center gap-2 text-xs [contain-intrinsic-height:1.375rem] [content-visibility:auto]">
      <span className={isFolder ? 'text-info' : 'text-muted-foreground'}>{isFolder ? '📁' : '📄'}</span>
      <span className={classNames('min-w-0 flex-1 truncate', isFolder && 'font-medium')}>
        {shownText(name)}
      </span>
      {typeof size === 'number' && <span className="text-faint tabular-nums">{formatSize(size)}</span>}
      {Boolean(modified) && <span className="text-faint tabular-nums">{shownText(modified)}</span>}
    </li>
  );
}

/**
 * KB is the largest unit, and it starts above 1024: 1024 gives "1024B", 1536 gives "1.5KB" and
 * 1048576 gives "1024.0KB".
 */
export const formatSize = (bytes: number): string =>
  bytes > 1024 ? `${(bytes / 1024).toFixed(1)}KB` : `${bytes}B`;
