/*
 * Shows rows in pages of 20 below a header made from the keys of the first row. The page is stored
 * together with the row count it was chosen for, and the page on display is worked out from both
 * in each render. Cell shortens what it prints and keeps a longer excerpt for the tooltip.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react';
import { memo, useState } from 'react';

import { shorten } from '../../../../../../shared/cut-text';
import { useText } from '../../../../lib/language';
import { shownText } from '../../../../lib/read-result';
import { IconButton } from '../../../ui/Button';
import type { Row } from '../query-rows';
import { TOOL_TEXT } from '../tool-texts';

const TABLE_PAGE_SIZE = 20;

/** Table of database rows with pagination; the keys of the first row are the columns. */
export const ResultTable = memo(function ResultTable({ rows }: { rows: Row[] }) {
  // Goes back to the first page when the number of rows changes.
  const [{ page, count }, setShown] = useState({ page: 0, count: rows.length });
  // 45 rows give 3 pages, and the last one slices from 40 to 60 and so holds the remaining 5 rows.
  const pages = Math.max(1, Math.ceil(rows.length / TABLE_PAGE_SIZE));
  // A page chosen for another count is ignored without an effect or a second render. With page 2
  // stored for 45 rows, a result of 50 rows starts at page 0. New rows of the same count keep the
  // page.
  const current = count === rows.length ? Math.min(page, pages - 1) : 0;
  // Must store the current count with the page, or the new page would be ignored in the next
  // render.
  const goTo = (next: number) => setShown({ page: next, count: rows.length });
  // Runs before the check for an empty list, where rows[0] is undefined and Object.keys would
  // throw without the fallback. A key that first appears in a later row gets no column.
  const columns = Object.keys(rows[0] ?? {});
  const text = useText(TOOL_TEXT);
  if (rows.length === 0) return null;
  return (
    <>
      <div className="overflow-x-auto rounded-md border bg-background">
        <table className="w-full text-left text-xs">
          <thead className="bg-muted text-muted-foreground">
            <tr>
              {columns.map((column) => (
                <th key={column} className="px-2.5 py-1.5 font-medium whitespace-nowrap">
                  {column}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.slice(current * TABLE_PAGE_SIZE, (current + 1) * TABLE_PAGE_SIZE).map((row, index) => (
              <tr key={index} className="border-t hover:bg-accent">
                {columns.map((column) => (
                  <Cell key={column} text={shownText(row[column])} />
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      <div className="mt-1.5 flex h-7 items-center text-xs text-muted-foreground tabular-nums">
        <span className="mr-auto">{text.rows(rows.length)}</span>
        {pages > 1 && (
          <>
            <IconButton
              data-repeats
              label={text.previousPage}
              disabled={current === 0}
              onClick={() => goTo(current - 1)}
            >
              <ChevronLeft />
            </IconButton>
            {`${current + 1} / ${pages}`}
            <IconButton
              data-repeats
              label={text.nextPage}
              disabled={current === pages - 1}
              onClick={() => goTo(current + 1)}
            >
              <ChevronRight />
            </IconButton>
          </>
        )}
      </div>
    </>
  );
});

/** Truncates long cells, for performance: a cell can hold a whole note. */
const Cell = ({ text }: { text: string }) => (
  <td className="max-w-50 truncate px-2.5 py-1.5" data-tip={shorten(text, 1000, '…') || undefined}>
    {shorten(text, 100, '…')}
  </td>
);
