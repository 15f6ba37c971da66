// The theme is known for certain only once the main process has answered. Until then the window wears what it wore last
// (see rememberLook in lib/theme.ts).
{
  const root = document.documentElement;
  if (new URLSearchParams(location.search).get('windowType') === 'pet') root.dataset.window = 'pet';
  try {
    root.className = localStorage.getItem('last_look') ?? 'theme-linear'; // that of a new installation
  } catch {
    // No storage, no memory: the page begins in its base look.
  }
}
