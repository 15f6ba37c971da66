/** Decodes the percent-encoding of a URL. An invalid one, such as a hand-written "100%", stays as it is. */
export function decodeAddress(address: string): string {
  try {
    return decodeURIComponent(address);
  } catch {
    return address;
  }
}
