import { useState } from 'react';

import type { TestOutcome } from '../../../../shared/types/outcome';
import { messageOf, withoutAbsent } from '../../../../shared/values';

/** The connection tests of several providers, by provider id. A test without an outcome is still running. */
export function useConnectionTests() {
  const [tests, setTests] = useState<Record<string, { outcome?: TestOutcome } | undefined>>({});
  return {
    tests,
    run: async (id: string, ask: () => Promise<TestOutcome>) => {
      const test = {};
      setTests((shown) => ({ ...shown, [id]: test }));
      const outcome = await ask().catch((error) => ({ success: false, message: messageOf(error) }));
      setTests((shown) => (shown[id] === test ? { ...shown, [id]: { outcome } } : shown));
    },
    /** An outcome is outdated once the key or the address has changed. */
    forget: (id: string) => setTests((shown) => withoutAbsent({ ...shown, [id]: undefined })),
    forgetAll: () => setTests({}),
  };
}
