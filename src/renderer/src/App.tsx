import { Suspense } from 'react';

import { ErrorBoundary } from './components/ErrorBoundary';
import { LoadingScreen } from './components/ui/Skeleton';
import { fetchedView } from './lib/fetched-view';
import { isPetWindow } from './lib/window-kind';

const DesktopShell = fetchedView(async () => (await import('./views/DesktopShell')).DesktopShell);

const PetWindow = fetchedView(async () => (await import('./views/PetWindow')).PetWindow);

/**
 * Preloads the main screen while the page still asks for its theme. Rendering waits for it: React would show the
 * fallback of Suspense for a third of a second at least, and index.html shows a loading screen already.
 */
export const screenFetched: Promise<void> = (isPetWindow() ? PetWindow : DesktopShell)
  .fetch()
  .catch(() => {}); // rendering loads it again and reports the error

export function App() {
  if (isPetWindow()) {
    return (
      <Suspense>
        <PetWindow />
      </Suspense>
    );
  }
  return (
    <ErrorBoundary>
      <Suspense fallback={<LoadingScreen />}>
        <DesktopShell />
      </Suspense>
    </ErrorBoundary>
  );
}
