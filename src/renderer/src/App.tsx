import { Suspense } from 'react';

import { ErrorBoundary } from './components/ErrorBoundary';
import { LoadingScreen } from './components/ui/Skeleton';
import { fetchedView } from './lib/fetched-view';
import { isPetWindow } from './lib/window-kind';

const DesktopShell = fetchedView(async () => (await import('./views/DesktopShell')).DesktopShell);

/**
 * On its way while the page still asks for its theme. Drawing waits for it: index.html shows the loading screen as
 * well, and React would keep up its own for a third of a second at least.
 */
export const screenFetched: Promise<void> = isPetWindow()
  ? Promise.resolve()
  : DesktopShell.fetch().catch(() => {}); // the second try, when it is drawn, says what is wrong

export function App() {
  if (isPetWindow()) return null; // the pet's screen is still to come
  return (
    <ErrorBoundary>
      <Suspense fallback={<LoadingScreen />}>
        <DesktopShell />
      </Suspense>
    </ErrorBoundary>
  );
}
