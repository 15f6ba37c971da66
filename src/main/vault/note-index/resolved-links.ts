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

/**
 * The links between notes: `note` is the path of the note that a click opens, or empty for a broken link. Of several notes
 * with the same name that is the one with the shortest path, unless the link names the whole path. Case does not matter.
 * Materialized, because only then SQLite makes an index of the names.
 *
 * A "#" begins a heading: links to a note that is called "C# notes" count as links to "C".
 */
export const RESOLVED_LINKS = `CREATE TEMP VIEW resolved_links (source, target, note) AS
WITH
  found AS MATERIALIZED (
    SELECT path, ${folded('path')} AS folded_path, ${folded('name')} AS name FROM notes),
  links AS MATERIALIZED (
    SELECT link, target, substr(file, 1, length(file) - 3) AS name FROM (
      SELECT link, target, ${FILE_NAME} AS file FROM (
        SELECT DISTINCT target AS link, ${folded('target')} AS target FROM note_links))),
  moved AS (
    SELECT target AS link, new_path AS path, max(number) AS number
    FROM (SELECT DISTINCT target FROM note_links) JOIN note_moves ON old_path = target GROUP BY target
    UNION ALL SELECT link, next.new_path, next.number FROM moved JOIN note_moves next ON next.number = (
      SELECT min(number) FROM note_moves WHERE old_path = moved.path AND left_after >= moved.number)),
  opened AS MATERIALIZED (
    SELECT link, path, MIN(distance) FROM (
      SELECT link, path, length(path) + (path <> link) + (folded_path <> target COLLATE NOCASE) * 1000000 AS distance
      FROM links JOIN found ON found.name = links.name COLLATE NOCASE
        AND substr('/' || folded_path, -length(target) - 1) = '/' || target COLLATE NOCASE
      UNION ALL SELECT link, path, 1e15 - number FROM moved JOIN notes USING (path))
    GROUP BY link)
SELECT source, target, coalesce(path, '') AS note
FROM note_links LEFT JOIN opened ON link = target
WHERE note <> '' OR NOT has_ending(target)`;
