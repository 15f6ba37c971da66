const DEFAULT_ROWS = 200;

/** Only reading, and with an end. The line break keeps a comment at the end from swallowing the limit. */
export function limitedSelect(sql: string, rows = DEFAULT_ROWS): string {
  const statement = sql.trim().replace(/;+\s*$/, '');
  if (!/^select\b/i.test(statement)) throw new Error('Only SELECT queries are allowed');
  return /\blimit\b/i.test(statement) ? statement : `${statement}\nLIMIT ${rows}`;
}
