/*
 * Shows an error message beside a retry button in the given language. It holds no state and loads
 * nothing itself: a click only calls onRetry, and the alert role lets screen readers announce the
 * message.
 */
import type { Language } from '../../../../shared/types/settings';
import { Button } from '../ui/Button';

const TEXT = {
  en: { failed: 'These settings could not be loaded.', retry: 'Try again' },
  zh: { failed: '无法加载这些设置。', retry: '重试' },
};

/** In place of controls whose values could not be read. */
export function LoadFailure({ language, onRetry }: { language: Language; onRetry: () => void }) {
  const text = TEXT[language];
  return (
    <div role="alert" className="flex flex-wrap items-center justify-between gap-2 text-sm text-destructive">
      {text.failed}
      <Button variant="outline" size="sm" onClick={onRetry}>
        {text.retry}
      </Button>
    </div>
  );
}
