/** The file name of a linked note, because people rarely write its folders: "[[alpha]]". */
const LINKED_FILE = "replace(target, rtrim(target, replace(target, '/', '')), '')";
/** A picture or another file, which the index lists as "photo.png.md". */
const IS_NO_NOTE =
  "target GLOB '*.[a-zA-Z][a-zA-Z0-9][a-zA-Z0-9].md' OR target GLOB '*.[a-zA-Z][a-zA-Z0-9][a-zA-Z0-9][a-zA-Z0-9].md'";

/** Queries of the note index, for the agent and for the database screen. */
export const NOTES_WITHOUT_LINKS = `SELECT path FROM notes WHERE outlink_count = 0 AND name || '.md' NOT IN (SELECT ${LINKED_FILE} FROM note_links)`;
export const BROKEN_LINKS = `SELECT source, target FROM note_links WHERE ${LINKED_FILE} NOT IN (SELECT name || '.md' FROM notes) AND NOT (${IS_NO_NOTE})`;
