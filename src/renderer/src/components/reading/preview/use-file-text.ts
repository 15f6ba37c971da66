import { startTransition, useEffect, useState } from 'react';

import { FAILURES, textOf } from '../../../../../shared/failures';

interface FileText {
  /** The file that the text is from; while another one is being read, the text stays. */
  path?: string;
  text: string;
  error?: string;
}

/** The text of a file, read again whenever `version` changes. Without a path nothing is read. */
export function useFileText(path: string | undefined, version: unknown): FileText & { isLoading: boolean } {
  const [read, setRead] = useState<FileText & { version?: unknown }>({ text: '' });

  useEffect(() => {
    if (path === undefined) return;
    let isAwaited = true;
    const finish = (result: { text: string; error?: string }) => {
      // A transition, because the whole of a long text may have to be rendered again.
      if (isAwaited) startTransition(() => setRead({ path, version, ...result }));
    };
    window.api.readFileContent(path).then(
      ({ content, error }) => finish(error ? { text: '', error } : { text: content }),
      (error) =>
        finish({
          text: '',
          error: (error instanceof Error && error.message) || textOf(FAILURES.fileNotRead),
        }),
    );
    return () => {
      isAwaited = false;
    };
  }, [path, version]);

  const isLoading = path !== undefined && (read.path !== path || read.version !== version);
  return { ...read, error: isLoading ? undefined : read.error, isLoading };
}
