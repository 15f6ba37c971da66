import { useMemo, useState } from 'react';

/** All rows have the same height, so only those in sight are rendered. */
const ROW_HEIGHT = 28;
const VISIBLE_HEIGHT = 256;
const ROWS_IN_SIGHT = Math.ceil(VISIBLE_HEIGHT / ROW_HEIGHT);
/** Rendered above and below what is visible. */
const SPARE_ROWS = 10;
/** More than fit into a column. */
const MOST_LETTERS = 24;

type Row = Record<string, unknown>;

interface ResultTableProps {
  columns: string[];
  rows: Row[];
  label: string;
}

/** A table for any number of rows, which scrolls in both directions under its head. */
export function ResultTable({ columns, rows, label }: ResultTableProps) {
  const [first, setFirst] = useState(0);
  const widths = useMemo(() => columns.map((column) => widthOf(column, rows)), [columns, rows]);
  const last = Math.min(rows.length, first + ROWS_IN_SIGHT + 2 * SPARE_ROWS);
  return (
    <div
      role="region"
      aria-label={label}
      tabIndex={0}
      className="overflow-auto rounded-md border"
      style={{ maxHeight: VISIBLE_HEIGHT }}
      onScroll={({ currentTarget }) =>
        // In steps, so that most scroll events change nothing.
        setFirst(Math.max(0, Math.floor(currentTarget.scrollTop / ROW_HEIGHT / SPARE_ROWS) - 1) * SPARE_ROWS)
      }
    >
      <table
        translate="no" // names and values of the database
        className="min-w-full table-fixed font-mono text-xs"
        style={{ width: `calc(${widths.join(' + ')})` }}
        aria-rowcount={rows.length + 1}
        aria-colcount={columns.length}
      >
        <colgroup>
          {columns.map((column, place) => (
            <col key={column} style={{ width: widths[place] }} />
          ))}
        </colgroup>
        <thead className="sticky top-0 z-sticky bg-muted text-left">
          <tr style={{ height: ROW_HEIGHT }}>
            {columns.map((column) => (
              <th key={column} className="truncate px-3 font-medium" title={column}>
                {column}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          <tr aria-hidden style={{ height: first * ROW_HEIGHT }} />
          {rows.slice(first, last).map((row, place) => (
            <tr
              key={first + place}
              aria-rowindex={first + place + 2}
              className="hover:bg-accent"
              style={{ height: ROW_HEIGHT }}
            >
              {columns.map((column) => {
                const text = showValue(row[column]);
                return (
                  <td key={column} className="truncate border-t px-3" title={text}>
                    {text}
                  </td>
                );
              })}
            </tr>
          ))}
          <tr aria-hidden style={{ height: (rows.length - last) * ROW_HEIGHT }} />
        </tbody>
      </table>
    </div>
  );
}

function showValue(value: unknown): string {
  if (value === null || value === undefined) return '∅';
  if (typeof value === 'number') return value.toLocaleString('en');
  return typeof value === 'string' ? value : JSON.stringify(value);
}

/** That of the longest value, up to 192 pixels. */
function widthOf(column: string, rows: Row[]): string {
  let most = column.length;
  for (const row of rows) {
    if (most >= MOST_LETTERS) return '12rem';
    most = Math.max(most, letterCountOf(row[column]));
  }
  return `min(12rem, ${most}ch + 1.5rem)`;
}

function letterCountOf(value: unknown): number {
  if (typeof value === 'number') return Math.ceil((String(value).length * 4) / 3); // with its separators
  const text = showValue(value).slice(0, MOST_LETTERS);
  return text.length + (text.match(/[\u1100-\uFFEF]/g)?.length ?? 0); // Chinese characters are twice as wide
}
