/** Both windows load the same page; the small one with the pet says so in its address or through its bridge. */
export function isPetWindow(): boolean {
  const bridge: Partial<Window['api']> | undefined = window.api;
  return new URLSearchParams(location.search).get('windowType') === 'pet' || bridge?.isPetWindow === true;
}
