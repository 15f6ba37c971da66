/**
 * Decodes the percent-encoding of a URL. An invalid one stays as it is, because people write bare percent signs by
 * hand.
 */
export function decodeAddress(address: string): string {
  try {
    return decodeURIComponent(address);
  } catch {
    return address;
  }
}
