/**
 * Follows links in SQL as a click on them does: most people link a note by its bare name, while the index keeps the target
 * as it is written. An exact path is found by its key; only what is left is compared by file names.
 */

const FILE_NAME = `CASE instr(target, '/') WHEN 0 THEN target
  ELSE substr(target, length(rtrim(target, replace(target, '/', ''))) + 1) END`;

/**
 * For comparisons with NOCASE, which knows only the letters A to Z, while "CAFÉ" opens "Café". Plain Latin text is left
 * out, because `fold`, a function of the program, takes longer than the rest of the statement.
 */
const folded = (text: string) => `iif(octet_length(${text}) = length(${text}), ${text}, fold(${text}))`;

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
 * The links between notes: `note` is the path of the note that a click opens, or empty for a broken link. Of several notes
 * with the same name that is the one with the shortest path, unless the link names the whole path. Case does not matter.
 * Materialized, because only then SQLite makes an index of the names.
 */
export const RESOLVED_LINKS = `CREATE TEMP VIEW resolved_links (source, target, note) AS
WITH
  found AS MATERIALIZED (
    SELECT path, ${folded('path')} AS folded_path, ${folded('name')} AS name FROM notes),
  inexact AS (
    SELECT link, target, ${FILE_NAME} AS file FROM (
      SELECT DISTINCT target AS link, ${folded('target')} AS target FROM note_links
      WHERE NOT EXISTS (SELECT 1 FROM notes WHERE path = target))),
  opened AS MATERIALIZED (
    SELECT link, found.path AS path,
      MIN(length(found.path) + (found.folded_path <> target COLLATE NOCASE) * 1000000)
    FROM inexact JOIN found ON found.name = substr(file, 1, length(file) - 3) COLLATE NOCASE
      AND substr('/' || found.folded_path, -length(target) - 1) = '/' || target COLLATE NOCASE
    GROUP BY link)
SELECT source, target, coalesce(exact.path, opened.path, '') AS note
FROM note_links LEFT JOIN notes AS exact ON exact.path = target LEFT JOIN opened ON opened.link = target
WHERE note <> '' OR NOT (${IS_ATTACHMENT})`;
