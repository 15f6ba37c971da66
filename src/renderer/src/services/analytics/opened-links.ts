/**
 * SQL that follows links as a click on them does: most people link a note by its bare name, while the index keeps the
 * target as it is written. An exact path is found by its key; only what is left is compared by file names.
 */

const FILE_NAME = `CASE instr(target, '/') WHEN 0 THEN target
  ELSE substr(target, length(rtrim(target, replace(target, '/', ''))) + 1) END`;

/**
 * For comparisons with NOCASE, which knows only the letters A to Z, while "CAFÉ" opens "Café". Plain Latin text is left
 * out, because `fold`, a function of the program, takes longer than the rest of the statement.
 */
const folded = (text: string) => `iif(octet_length(${text}) = length(${text}), ${text}, fold(${text}))`;

/** Link targets that are not the exact path of a note. */
const INEXACT_TARGETS = `SELECT target, links, ${FILE_NAME} AS file FROM (
  SELECT ${folded('target')} AS target, COUNT(*) AS links FROM note_links
  WHERE NOT EXISTS (SELECT 1 FROM notes WHERE path = target) GROUP BY note_links.target)`;

/** Materialized, because only then SQLite makes an index of the names. */
const WITH_NAMES = `WITH found AS MATERIALIZED (
  SELECT path, ${folded('path')} AS folded_path, ${folded('name')} AS name FROM notes)`;

/** `found` is a note that the inexact target `target` may mean. Case does not matter. */
const IS_MEANT = `found.name = substr(file, 1, length(file) - 3) COLLATE NOCASE
  AND substr('/' || found.folded_path, -length(target) - 1) = '/' || target COLLATE NOCASE`;

/** Of several notes with the same name, a link opens the one with the shortest path, unless it names the whole path. */
const OPENED_BY_NAME = `${WITH_NAMES} SELECT path FROM (
  SELECT found.path AS path, MIN(length(found.path) + (found.folded_path <> target COLLATE NOCASE) * 1000000)
  FROM (${INEXACT_TARGETS}) JOIN found ON ${IS_MEANT}
  WHERE file COLLATE NOCASE IN (SELECT ${folded('name')} || '.md' FROM notes WHERE outlink_count = 0)
  GROUP BY target)`;

/** A condition on `notes`: no link leaves the note, and none leads to it. */
export const IS_ORPHAN = `outlink_count = 0
  AND notes.path NOT IN (SELECT target FROM note_links) AND notes.path NOT IN (${OPENED_BY_NAME})`;

const FILE_TYPES = [
  'png jpg jpeg gif svg bmp webp avif apng tif tiff heic heif ico psd',
  'mp3 m4a ogg wav flac opus aac 3gp mkv mov mp4 ogv webm avi',
  'pdf doc docx xls xlsx ppt pptx odt ods odp rtf pages numbers key epub txt csv tsv',
  'canvas base excalidraw drawio html htm json yaml yml xml zip ics bib',
].flatMap((types) => types.split(' '));

/** Links to pictures, recordings and other files are stored like links to notes ("photo.png.md"). */
const IS_ATTACHMENT = [...new Set(FILE_TYPES.map((type) => type.length))]
  .map((length) => {
    const types = FILE_TYPES.filter((type) => type.length === length).map((type) => `'.${type}'`);
    return `lower(substr(target, -${length + 4}, ${length + 1})) IN (${types.join()})`;
  })
  .join(' OR ');

/**
 * Counts the links of the whole vault that open no note. Bare names are looked up among all names, which takes a third
 * of the time of the join that paths need.
 */
export const COUNT_BROKEN_LINKS = `SELECT
  (SELECT TOTAL(links) FROM (${INEXACT_TARGETS}) WHERE instr(target, '/') = 0 AND NOT (${IS_ATTACHMENT})
    AND substr(target, 1, length(target) - 3) COLLATE NOCASE NOT IN (SELECT ${folded('name')} FROM notes)) +
  (${WITH_NAMES} SELECT TOTAL(links) FROM (${INEXACT_TARGETS}) LEFT JOIN found ON ${IS_MEANT}
    WHERE instr(target, '/') AND found.path IS NULL AND NOT (${IS_ATTACHMENT})) AS broken`;
