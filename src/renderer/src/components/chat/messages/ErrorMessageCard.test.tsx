/*
 * Renders the card for one error part per row and compares the text of its alert with the expected
 * words. A row names a kind in AI_ERRORS, the raw message, and how the alert must begin.
 */
import { render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';

import { AI_ERRORS } from '../../../../../shared/ai-errors';
import { FAILURES } from '../../../../../shared/failures';
import { ErrorMessageCard } from './ErrorMessageCard';

const REFUSAL = '400 Bad Request: maximum context length';

// The first two rows use the same refusal: inside the app's own sentence it gives way to the
// English wording, alone it is kept and the advice follows it.
test.each<[kind: keyof typeof AI_ERRORS, raw: string, shown: string]>([
  ['contextOverflow', `${FAILURES.tooLongForModel.text} (${REFUSAL})`, FAILURES.tooLongForModel.en],
  ['contextOverflow', REFUSAL, `${REFUSAL}This conversation is too long for the model. Start a new`],
  [
    'network',
    'Network request failed: terminated',
    'The connection was closed before the answer had come. Try',
  ],
  [
    'network',
    'Network request failed: certificate has expired',
    'The certificate of this address is not valid.',
  ],
  [
    'network',
    'Network request failed: connect ECONNREFUSED 127.0.0.1:1',
    'There is no connection. Check the address and the network.A proxy set in the system is not used.',
  ],
  [
    'auth',
    FAILURES.impossibleKey.text,
    `${FAILURES.impossibleKey.en}Check the API key in the settings.`, // which says it better than "not valid, or has expired"
  ],
])('a failure of the kind %s, %j, is said once, with its next step', (kind, raw, shown) => {
  const { category, message, hint } = AI_ERRORS[kind];
  // Text and hint are passed in Chinese while English is expected, so a card that merely printed
  // the stored words would fail.
  render(<ErrorMessageCard part={{ type: 'error', category, text: message.zh, hint: hint.zh, raw }} />);
  const said = screen.getByRole('alert').textContent?.replace(/^Error/, '') ?? '';
  // Only the beginning is compared, so a row may stop in the middle of a sentence.
  expect(said.slice(0, shown.length)).toBe(shown);
  expect(said.match(/check the|try again|start a new/gi)?.length ?? 0).toBeLessThan(2);
});
