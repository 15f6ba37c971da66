/*
 * Lists orphan notes in a scrolling table with folder, word count and a button that opens the
 * note. The list is shown as it comes, neither sorted nor shortened here. Without notes the same
 * frame holds a message.
 */
import { ExternalLink } from 'lucide-react';

import { useText } from '../../../lib/language';
import { openFile } from '../../../lib/open-outside';
import type { OrphanNote } from '../../../services/analytics/health';
import { IconButton } from '../../ui/Button';
import { CHART_TEXT, nameFolder } from './chart-texts';
import { CardFrame } from './ChartCard';

export function OrphanNotesTable({ notes }: { notes: OrphanNote[] }) {
  const text = useText(CHART_TEXT);
  // The two cases have different headings: the plain one for the message, and the one for a
  // selection above the table.
  if (notes.length === 0) {
    return (
      <CardFrame title={text.orphanNotes}>
        <p className="py-12 text-center text-sm text-muted-foreground">{text.noOrphanNotes}</p>
      </CardFrame>
    );
  }
  // The fixed table layout makes the column widths binding, so long names are cut instead of
  // widening the table; the name column takes what the others leave. Cut texts stay readable
  // through their `title`. The header sticks while the rows scroll and needs its own background,
  // or they would show through. Rows are keyed by path, because notes in different folders can
  // share a name. The click handler does not wait for the file to open.
  return (
    <CardFrame title={text.topOrphanNotes}>
      <div className="max-h-70 overflow-y-auto">
        <table className="w-full table-fixed text-sm">
          <thead className="sticky top-0 z-sticky bg-muted text-left text-xs text-muted-foreground">
            <tr className="[&>th]:border-b [&>th]:py-1.5 [&>th]:font-medium">
              <th>{text.name}</th>
              <th className="w-[30%] pl-3">{text.folder}</th>
              <th className="w-16 text-right">{text.words}</th>
              <th className="relative w-10">
                <span className="sr-only">{text.openNote}</span>
              </th>
            </tr>
          </thead>
          <tbody>
            {notes.map(({ path, name, folder, wordCount }) => (
              <tr key={path} className="hover:bg-accent">
                <td className="truncate py-1" title={name}>
                  {name}
                </td>
                <td className="truncate py-1 pl-3 text-muted-foreground" title={nameFolder(folder, text)}>
                  {nameFolder(folder, text)}
                </td>
                <td className="py-1 text-right text-muted-foreground tabular-nums">
                  {wordCount.toLocaleString(text.locale)}
                </td>
                <td className="py-1 text-right">
                  <IconButton
                    label={text.openNote}
                    tipSide="left"
                    className="size-7"
                    onClick={() => void openFile(path)}
                  >
                    <ExternalLink className="size-3.5" />
                  </IconButton>
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </CardFrame>
  );
}
