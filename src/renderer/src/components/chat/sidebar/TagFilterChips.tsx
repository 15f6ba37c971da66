/**
 * Draws one toggle button per tag with its count, and a ✕ button while a filter is set. The
 * component holds no state: a press only reports the wanted filter, null for none, and which chip
 * looks pressed follows from the activeTagFilter that the parent passes back.
 */
interface TagFilterChipsProps {
  allTags: [tag: string, count: number][];
  activeTagFilter: string | null;
  onActiveTagFilterChange: (tag: string | null) => void;
}

/** Chips that filter the conversations by one tag. */
export function TagFilterChips({ allTags, activeTagFilter, onActiveTagFilterChange }: TagFilterChipsProps) {
  // An active filter keeps the row alive even without tags, because its tag may have no chip of
  // its own and ✕ is then the way to clear it.
  if (allTags.length === 0 && activeTagFilter === null) return null;
  return (
    <div className="flex flex-wrap gap-1 px-2 pb-2">
      {allTags.map(([tag, count]) => {
        const isActive = tag === activeTagFilter;
        return (
          <button
            key={tag}
            type="button"
            className="list-tag"
            aria-pressed={isActive}
            onClick={() => onActiveTagFilterChange(isActive ? null : tag)}
          >
            <span className="truncate">{tag}</span>
            <span className="font-mono">{count}</span>
          </button>
        );
      })}
      {activeTagFilter !== null && (
        <button type="button" className="list-tag" onClick={() => onActiveTagFilterChange(null)}>
          ✕
        </button>
      )}
    </div>
  );
}
