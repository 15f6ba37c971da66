export type {
  Compaction,
  CompactionEntry,
  SessionCustomEntry,
  SessionEntry,
  SessionHeaderEntry,
  SessionInfoEntry,
  SessionMessageEntry,
  StoredMessage,
  StoredRole,
} from './entries';
export { joinCopies } from './join-copies';
export { lineRanges, parseLine, roleAtGlance } from './lines';
export { listSessions, readSessionInfo, sessionPaths } from './list-sessions';
export { readNewestEntries } from './newest-entries';
export { createSession, deleteSession, finishMovedSessions, isInMemory, openSession } from './open-sessions';
export { saveUnsaved } from './save-later';
export type { SessionFile } from './session-file';
