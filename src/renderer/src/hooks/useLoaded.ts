import { useCallback, useEffect, useRef, useState } from 'react';

import { createLogger } from '../lib/logger';

/**
 * Loads what a panel or a list shows once it is mounted, and again whenever the event of `follow` says that it has
 * changed. Until then `value` is undefined, and the panel shows no controls: they would state something that has not
 * been read. When nothing could be read, `LoadFailure` takes their place; later failures keep what is shown.
 */
export function useLoaded<Value>(load: () => Promise<Value>, follow?: (changed: () => void) => () => void) {
  const source = useRef({ load, follow });
  const latest = useRef(0);
  const [value, setValue] = useState<Value>();
  const [hasFailed, setHasFailed] = useState(false);
  const reload = useCallback(async () => {
    const own = ++latest.current;
    try {
      const loaded = await source.current.load();
      if (own !== latest.current) return; // a slow answer must not replace a newer one
      setValue(loaded);
      setHasFailed(false);
    } catch (error) {
      createLogger('load').error('Something could not be loaded:', error);
      if (own === latest.current) setHasFailed(true);
    }
  }, []);
  useEffect(() => {
    void reload();
    return source.current.follow?.(() => void reload());
  }, [reload]);
  return { value, setValue, hasFailed: hasFailed && value === undefined, reload };
}
