/** URL of the bundled script of a worker thread or child process, which `scripts/worker-files.ts` builds. */
declare module '*?worker-file' {
  export const scriptUrl: URL;
}
