/** Where the script of a thread lies; `scripts/worker-files.ts` makes it. */
declare module '*?worker-file' {
  export const scriptUrl: URL;
}
