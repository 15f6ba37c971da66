import { useEffect, useRef, useState } from 'react';

import { reportUnsaved } from '../lib/report-unsaved';

/** A stored boolean; undefined until it is read, and after a failed read. It changes only once the new one is stored. */
export function useStoredSwitch(read: () => Promise<boolean>, write: (on: boolean) => Promise<unknown>) {
  const first = useRef(read);
  const [isOn, setIsOn] = useState<boolean>();
  useEffect(() => {
    // Race condition: what the person chose before the answer arrived is newer.
    first.current().then(
      (stored) => setIsOn((chosen) => chosen ?? stored),
      () => {},
    );
  }, []);
  const change = (on: boolean) => void write(on).then(() => setIsOn(on), reportUnsaved);
  return [isOn, change] as const;
}
