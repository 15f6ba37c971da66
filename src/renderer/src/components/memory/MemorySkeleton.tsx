/*
 * Draws grey placeholder blocks in the layout of the memory screen while there is nothing to show
 * yet.
 */
import { Skeleton } from '../ui/Skeleton';

/** Its blocks lie where the header, the filters and the cards will appear. */
export function MemorySkeleton() {
  // The w-48 rail repeats the width of MemorySidebar, and the max-w-4xl column with its stable
  // scrollbar gutter repeats MemoryLibrary. Change them together, or the page jumps when the
  // content arrives.
  return (
    <div className="flex h-full flex-col" aria-busy>
      <div className="flex min-h-12 shrink-0 items-center justify-between border-b px-4">
        <Skeleton className="h-7 w-56" />
        <Skeleton className="h-7 w-28" />
      </div>
      <div className="flex min-h-0 flex-1">
        <div className="flex w-48 shrink-0 flex-col gap-2 border-r bg-rail p-3">
          <Skeleton className="mb-1 h-3.5 w-16" />
          {Array.from({ length: 8 }, (_, row) => (
            <Skeleton key={row} className="h-7" />
          ))}
        </div>
        <div className="min-w-0 flex-1 overflow-hidden [scrollbar-gutter:stable]">
          <div className="mx-auto flex max-w-4xl flex-col gap-3 p-5">
            {[1, 2, 3, 4].map((card) => (
              <Skeleton key={card} className="h-20" />
            ))}
          </div>
        </div>
      </div>
    </div>
  );
}
