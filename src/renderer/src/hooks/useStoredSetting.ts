import { useEffect, useState } from 'react';

/** A setting of a view that survives a restart, in the page's local storage. */
export function useStoredSetting<Value>(key: string, read: (stored: string | null) => Value) {
  const [value, setValue] = useState(() => read(getStored(key)));
  useEffect(() => {
    try {
      localStorage.setItem(key, String(value));
    } catch {
      // A full or forbidden storage: the setting lasts until the view is closed.
    }
  }, [key, value]);
  return [value, setValue] as const;
}

function getStored(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}
