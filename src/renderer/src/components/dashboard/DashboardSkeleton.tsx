/*
 * Grey placeholder in the outline of a dashboard: a top row, three tiles and two large panels,
 * whose columns depend on the width of this container, not of the window.
 */
import { Skeleton } from '../ui/Skeleton';

export function DashboardSkeleton() {
  return (
    <div className="@container mx-auto flex max-w-6xl flex-col gap-4 p-6">
      <div className="flex justify-between">
        <Skeleton className="h-8 w-72" />
        <Skeleton className="h-8 w-24" />
      </div>
      <div className="grid gap-4 @2xl:grid-cols-3">
        {[1, 2, 3].map((tile) => (
          <Skeleton key={tile} className="h-28" />
        ))}
      </div>
      <div className="grid gap-4 @2xl:grid-cols-2">
        <Skeleton className="h-72" />
        <Skeleton className="h-72" />
      </div>
    </div>
  );
}
