/** Enough of an address to know it by, and not enough to read over a shoulder. */
export function maskEmail(email: string): string {
  if (!email) return '';
  const at = email.indexOf('@');
  return at > 0 ? `${email.charAt(0)}***@${email.slice(at + 1)}` : '***';
}
