import { lazy, Suspense } from 'react';

import { ErrorBoundary } from './components/ErrorBoundary';
import { isPetWindow } from './lib/window-kind';

const DesktopShell = lazy(async () => ({ default: (await import('./views/DesktopShell')).DesktopShell }));

export function App() {
  if (isPetWindow()) return null; // the pet's screen is still to come
  return (
    <ErrorBoundary>
      <Suspense>
        <DesktopShell />
      </Suspense>
    </ErrorBoundary>
  );
}
