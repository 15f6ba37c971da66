import { type ComponentType, type ReactNode, use } from 'react';

/**
 * A view that is fetched when it is first shown. Unlike React's `lazy`, one that is there already is drawn at once: the
 * placeholder for it would stay for a third of a second. `fetch` gets it beforehand.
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
        loading = undefined; // the next attempt may do better
        throw error;
      },
    ));
  function View(props: Props): ReactNode {
    if (!Loaded) use(fetch());
    return Loaded && <Loaded {...props} />;
  }
  return Object.assign(View, { fetch });
}
