/** The DOM event by which an `iframe` with a web page reports loading and navigation of that page. */
export const EMBEDDED_PAGE_EVENT = 'embedded-page';

/** The `detail` of such an event. */
export type EmbeddedPageEvent =
  | { type: 'load-started' }
  | { type: 'load-stopped' }
  /** By the page itself, after the person had clicked elsewhere. */
  | { type: 'focus-taken' }
  /** The description of the network error is empty where the browser refused the page itself. */
  | { type: 'load-failed'; description: string }
  /** To another page, or to another place of the same page. */
  | { type: 'navigated'; url: string };
