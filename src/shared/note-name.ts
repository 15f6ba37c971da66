/** A title as a file name that every system takes, and without a dot in front, which would hide the note. */
export const noteNameFor = (title: string): string =>
  title
    .replace(/[<>:"/\\|?*]/g, '-')
    .replace(/\p{Cc}/gu, '')
    .replace(/^[\s.]+/, '') || 'Untitled';
