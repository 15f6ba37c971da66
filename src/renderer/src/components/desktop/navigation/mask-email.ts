/** Masks an email address: its owner still recognizes it, but nobody can read it over their shoulder. */
export function maskEmail(email: string): string {
  if (!email) return '';
  const at = email.indexOf('@');
  return at > 0 ? `${email.charAt(0)}***@${email.slice(at + 1)}` : '***';
}
