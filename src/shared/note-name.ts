/** Sanitizes a title into a file name that is valid on every system. A leading dot goes: it would hide the note. */
export const noteNameFor = (title: string): string =>
  title
    .replace(/[<>:"/\\|?*]/g, '-')
    .replace(/\p{Cc}/gu, '')
    .replace(/^[\s.]+/, '') || 'Untitled';
