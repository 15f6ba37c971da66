import { errorOf, FAILURES } from '../../../shared/failures';

/** What an agent knows of files. */
export interface Reader {
  /** Whether somebody has changed a file since the agent last saw it. */
  hasChanged(path: string): Promise<boolean>;
  /** Whether the agent has seen all that stands in a file now. */
  hasSeen(path: string): Promise<boolean>;
  remember(path: string, written?: string): Promise<void>;
}

/** Throws before an agent replaces a text that it has not seen. The next call passes, because the agent knows by then. */
export async function requireSeen(path: string, reader: Reader | undefined): Promise<void> {
  if (!(await reader?.hasChanged(path))) return;
  await reader?.remember(path);
  throw errorOf(FAILURES.changedSinceSeen);
}
