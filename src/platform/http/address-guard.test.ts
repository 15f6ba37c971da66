/*
 * Checks which addresses validateUrl refuses, by host name or by IP range, and that it returns
 * nothing for the others. Malformed addresses and other protocols fail with their own messages.
 */
import { expect, test } from 'vitest';

import { validateUrl } from './address-guard';

test.each([
  'http://localhost:8080/',
  'http://localhost./',
  'http://app.localhost/',
  'https://printer.local/',
  'http://vault.internal./',
  'http://10.1.2.3/',
  'http://172.20.0.1/',
  'http://192.168.1.1/',
  'http://0.0.0.0/',
  'http://2130706433/',
  'http://127.1/',
  'http://0x7f.1/',
  'http://[::1]/',
  'http://[::]/',
  'http://[::ffff:127.0.0.1]/',
  'http://[::ffff:c0a8:101]/',
  'http://169.254.169.254/latest/meta-data/',
  'http://[fe80::1]/',
  'http://[fd00:ec2::254]/',
])('%s leads inside', (address) => {
  expect(() => validateUrl(address)).toThrow(
    `Access to internal addresses is not allowed: ${new URL(address).hostname}`,
  );
});

// Near misses: 172.32 lies just past the private 172.16 to 172.31, and fc::1 means 00fc::1, not
// fc00::1.
test.each([
  'https://example.com/',
  'http://172.32.0.1/',
  'http://192.169.0.1/',
  'http://100.0.0.1/',
  'https://10.example.com/',
  'https://localhost.example.com/',
  'http://[::ffff:8.8.8.8]/',
  'http://169.253.0.1/',
  'http://[2606:4700::1111]/',
  'http://[fc::1]/',
])('%s leads outside', (address) => expect(validateUrl(address)).toBeUndefined());

test('only web addresses are addresses at all', () => {
  expect(() => validateUrl('no address')).toThrow('Invalid URL: no address');
  expect(() => validateUrl('ftp://x.test')).toThrow('Unsupported protocol: ftp:. Only http/https allowed.');
});
