import { lazy, Suspense } from 'react';

import { ErrorBoundary } from './components/ErrorBoundary';
import { LoadingScreen } from './components/ui/Skeleton';
import { isPetWindow } from './lib/window-kind';

const loadShell = () => import('./views/DesktopShell');
// Fetched while the page still asks for its theme. If that fails, the second try below says so.
if (!isPetWindow()) loadShell().catch(() => {});

const DesktopShell = lazy(async () => ({ default: (await loadShell()).DesktopShell }));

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
