import { Skeleton } from '../ui/Skeleton';

export function MemorySkeleton() {
  return (
    <div className="flex h-full" aria-busy>
      <div className="flex w-48 shrink-0 flex-col gap-2 border-r bg-rail p-3">
        <Skeleton className="mb-2 h-3.5 w-16" />
        {Array.from({ length: 8 }, (_, row) => (
          <Skeleton key={row} className="h-7" />
        ))}
      </div>
      <div className="flex min-w-0 flex-1 flex-col gap-3 p-5">
        <div className="mb-3 flex justify-between">
          <Skeleton className="h-8 w-56" />
          <Skeleton className="h-8 w-28" />
        </div>
        {[1, 2, 3, 4].map((card) => (
          <Skeleton key={card} className="h-24" />
        ))}
      </div>
    </div>
  );
}
