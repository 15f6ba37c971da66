import { useCallback, useEffect, useRef, useState } from 'react';

import { createLogger } from '../lib/logger';

/**
 * Loads what a panel shows once it is mounted. Until then `value` is undefined, and the panel shows no controls: they
 * would state something that has not been read. After a failure `LoadFailure` takes their place.
 */
export function useLoaded<Value>(load: () => Promise<Value>) {
  const loader = useRef(load);
  const [value, setValue] = useState<Value>();
  const [hasFailed, setHasFailed] = useState(false);
  const reload = useCallback(async () => {
    try {
      setValue(await loader.current());
      setHasFailed(false);
    } catch (error) {
      createLogger('settings').error('Settings could not be loaded:', error);
      setHasFailed(true);
    }
  }, []);
  useEffect(() => void reload(), [reload]);
  return { value, setValue, hasFailed, reload };
}
