// Restores the last theme from localStorage (see rememberLook in lib/theme.ts), because the main process answers only
// after the first paint.
{
  const root = document.documentElement;
  const query = new URLSearchParams(location.search);
  if (query.get('windowType') === 'pet') root.dataset.window = 'pet';
  if (query.has('floating')) root.dataset.floating = '';
  try {
    root.className = localStorage.getItem('last_look') ?? 'theme-linear'; // the default theme
  } catch {
    // Storage is blocked: the page begins in the base theme.
  }
}
