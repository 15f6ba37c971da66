import { LoadingScreen } from '../components/ui/Skeleton';

/** The working layout is still to come. */
export function DesktopShell() {
  return <LoadingScreen />;
}
