import { expect, test } from 'vitest';

import { cpuTime } from '../../../tests/support/cpu-time';
import { parseArguments } from './arguments';

test('a long page that was cut off is refused without delay', () => {
  const start = cpuTime();
  const page = '<a href=\\"x\\">x</a>\\n'.repeat(20_000);
  for (const end of ['', '\\', '\\n,']) {
    expect(parseArguments(`{"path":"a.html","content":"${page}${end}`)).toBeUndefined();
  }
  expect(cpuTime() - start).toBeLessThan(1000);
});
