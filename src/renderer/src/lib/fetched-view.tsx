import { type ComponentType, type ReactNode, use } from 'react';

/**
 * Lazy loading of a view (code splitting). Unlike React's `lazy`, a view that has been loaded already renders at once,
 * without a fallback that would stay for a third of a second. `fetch` preloads it.
 */
export function fetchedView<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  let Loaded: ComponentType<Props> | undefined;
  let loading: Promise<void> | undefined;
  const fetch = () =>
    (loading ??= load().then(
      (view) => {
        Loaded = view;
      },
      (error) => {
        loading = undefined; // allows a retry
        throw error;
      },
    ));
  function View(props: Props): ReactNode {
    if (!Loaded) use(fetch());
    return Loaded && <Loaded {...props} />;
  }
  return Object.assign(View, { fetch });
}
