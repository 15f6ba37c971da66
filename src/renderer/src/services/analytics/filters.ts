export const DATE_RANGE_DAYS = { '7d': 7, '30d': 30, '90d': 90, '1y': 365, all: null };
export type DateRange = keyof typeof DATE_RANGE_DAYS;

/** Which notes the dashboard counts. */
export interface AnalyticsFilters {
  /** A note must carry at least one of them; none means every note. */
  tags: string[];
  /** First folders of the path, "root" for notes at the top of the vault; none means every note. */
  folders: string[];
  /** By the date of creation. */
  dateRange: DateRange;
  /** The notes of the memory, which nobody wrote: left out unless their folder is chosen. */
  memoryFolder?: string;
}

export interface FilterClause {
  /** Empty, or "WHERE …" for a statement that reads `notes` without an alias. */
  where: string;
  params: string[];
}

export function buildWhereClause({ tags, folders, dateRange, memoryFolder }: AnalyticsFilters): FilterClause {
  const conditions: string[] = [];
  const params: string[] = [];
  const days = DATE_RANGE_DAYS[dateRange];
  if (days !== null) {
    conditions.push("created_at >= date('now', 'localtime', ?)");
    params.push(`-${days} days`);
  }
  if (folders.length > 0) {
    conditions.push(`folder IN (${placeholders(folders)})`);
    params.push(...folders);
  }
  if (tags.length > 0) {
    conditions.push(
      `EXISTS (SELECT 1 FROM note_tags nt WHERE nt.path = notes.path AND nt.tag IN (${placeholders(tags)}))`,
    );
    params.push(...tags);
  }
  if (memoryFolder && !folders.includes(memoryFolder.split('/', 1)[0] ?? '')) {
    conditions.push('NOT (notes.path > ? AND notes.path < ?)'); // "0" comes right after "/"
    params.push(`${memoryFolder}/`, `${memoryFolder}0`);
  }
  return { where: conditions.length > 0 ? `WHERE ${conditions.join(' AND ')}` : '', params };
}

/** The filter together with a condition of the statement's own. */
export function buildWhereClauseWith(condition: string, filters: AnalyticsFilters): FilterClause {
  const { where, params } = buildWhereClause(filters);
  return { where: where ? `${where} AND ${condition}` : `WHERE ${condition}`, params };
}

const placeholders = (values: string[]): string => values.map(() => '?').join(', ');
