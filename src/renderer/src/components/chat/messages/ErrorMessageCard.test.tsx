import { render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';

import { FAILURES } from '../../../../../shared/failures';
import { ErrorMessageCard } from './ErrorMessageCard';

const REFUSAL = '400 Bad Request: maximum context length';

test.each([
  [REFUSAL, `Error${REFUSAL}Compact it`],
  [`${FAILURES.wasTooLong.text} (${REFUSAL})`, `Error${FAILURES.wasTooLong.en}`],
  [`${FAILURES.messageTooLong.text} (${REFUSAL})`, `Error${FAILURES.messageTooLong.en}`],
])('after %j a compaction is advised only if there was none', (raw, shown) => {
  const part = {
    type: 'error',
    category: 'context_overflow',
    text: 'Too long',
    hint: 'Compact it',
    raw,
  } as const;
  render(<ErrorMessageCard part={part} />);
  expect(screen.getByRole('alert').textContent).toBe(shown);
});
