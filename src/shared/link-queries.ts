import { DEFAULT_MEMORY_SYSTEM_CONFIG } from './default-settings';

/** A condition on `notes`: no link leaves the note, and none leads to it. */
export const IS_ORPHAN = 'outlink_count = 0 AND notes.path NOT IN (SELECT note FROM resolved_links)';

const MEMORIES = DEFAULT_MEMORY_SYSTEM_CONFIG.memoryDirName;

/** Queries of the note index, for the agent and for the database screen. Without memories, which have no links. */
export const NOTES_WITHOUT_LINKS = `SELECT path FROM notes WHERE folder <> '${MEMORIES}' AND ${IS_ORPHAN}`;
export const BROKEN_LINKS = "SELECT source, target FROM resolved_links WHERE note = ''";
