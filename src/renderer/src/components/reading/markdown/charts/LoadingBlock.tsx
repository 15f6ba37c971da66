/*
 * Holds the place of a card with a spinner and the given text.
 */
import { Spinner } from '../../../ui/EmptyState';

export const LoadingBlock = ({ text }: { text: string }) => (
  <div
    aria-busy
    className="content-card my-4 flex h-50 items-center justify-center gap-2 bg-muted text-sm text-muted-foreground"
  >
    <Spinner />
    {text}
  </div>
);
