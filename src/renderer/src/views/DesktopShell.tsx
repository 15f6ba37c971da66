export function DesktopShell() {
  return null;
}
