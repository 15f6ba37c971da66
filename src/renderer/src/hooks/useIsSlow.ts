import { useEffect, useState } from 'react';

/** True once something has been loading for this long: a placeholder for less than that would be a flash. */
export function useIsSlow(isLoading: boolean, afterMs = 200): boolean {
  const [isSlow, setIsSlow] = useState(false);
  useEffect(() => {
    if (!isLoading) return;
    const timer = setTimeout(() => setIsSlow(true), afterMs);
    return () => {
      clearTimeout(timer);
      setIsSlow(false);
    };
  }, [isLoading, afterMs]);
  return isLoading && isSlow;
}
