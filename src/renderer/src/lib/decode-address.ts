/** Undoes percent signs; an address that was written by hand may hold some that stand for nothing. */
export function decodeAddress(address: string): string {
  try {
    return decodeURIComponent(address);
  } catch {
    return address;
  }
}
