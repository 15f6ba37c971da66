import { useText } from '../../lib/language';
import { Button } from './Button';

const TEXT = {
  en: { failed: 'This could not be loaded.', retry: 'Try again' },
  zh: { failed: '加载失败。', retry: '重试' },
};

interface LoadFailureProps {
  onRetry: () => void;
  className?: string;
}

/** In place of what could not be read: an empty list would look as if everything were lost. */
export function LoadFailure({ onRetry, className = 'justify-between' }: LoadFailureProps) {
  const text = useText(TEXT);
  return (
    <div
      role="alert"
      className={`flex flex-wrap items-center gap-x-4 gap-y-2 text-sm text-destructive ${className}`}
    >
      {text.failed}
      <Button variant="outline" size="sm" onClick={onRetry}>
        {text.retry}
      </Button>
    </div>
  );
}
