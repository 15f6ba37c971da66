import { ExternalLink } from 'lucide-react';

import type { OrphanNote } from '../../../services/analytics/health';
import { IconButton } from '../../ui/Button';
import { CardFrame } from './ChartCard';

export function OrphanNotesTable({ notes }: { notes: OrphanNote[] }) {
  if (notes.length === 0) {
    return (
      <CardFrame title="Orphan Notes">
        <p className="py-12 text-center text-sm text-muted-foreground">No orphan notes found. Great job!</p>
      </CardFrame>
    );
  }
  return (
    <CardFrame title="Orphan Notes (Top 20)">
      <div className="max-h-70 overflow-y-auto">
        <table className="w-full table-fixed text-sm">
          <thead className="sticky top-0 z-sticky bg-muted text-left text-xs text-muted-foreground">
            <tr className="[&>th]:border-b [&>th]:py-1.5 [&>th]:font-medium">
              <th>Name</th>
              <th className="w-[30%] pl-3">Folder</th>
              <th className="w-16 text-right">Words</th>
              <th className="relative w-10">
                <span className="sr-only">Open note</span>
              </th>
            </tr>
          </thead>
          <tbody>
            {notes.map(({ path, name, folder, wordCount }) => (
              <tr key={path} className="hover:bg-accent">
                <td className="truncate py-1" title={name}>
                  {name}
                </td>
                <td className="truncate py-1 pl-3 text-muted-foreground" title={folder}>
                  {folder}
                </td>
                <td className="py-1 text-right text-muted-foreground tabular-nums">
                  {wordCount.toLocaleString()}
                </td>
                <td className="py-1 text-right">
                  <IconButton
                    label="Open note"
                    tipSide="left"
                    className="size-7"
                    onClick={() => void window.api.openFile(path).catch(() => {})}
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
