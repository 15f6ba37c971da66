/*
 * Draws the search box, the filter menus, the view switch and the buttons to classify and to add
 * skills. It keeps no state of its own: each control hands a complete new filter or mode to the
 * parent and shows what comes back through the props. Sources, stages and categories are fixed
 * lists, while the scenarios are collected from the skills.
 */
import { LayoutGrid, List, Plus, Search, Sparkles } from 'lucide-react';

import type { SkillListItem } from '../../../../shared/types/skills';
import { useLanguage } from '../../lib/language';
import { Button, IconButton } from '../ui/Button';
import { Input } from '../ui/Input';
import type { SkillFilter } from './filter-skills';
import { FilterDropdown, type FilterOption } from './FilterDropdown';
import { CATEGORIES, getCategoryHeading, SOURCES, STAGES } from './skill-labels';
import { FILTER_TEXT } from './skill-texts';

export type SkillViewMode = 'grid' | 'list';

/**
 * Scenarios are free text without a translation, so the value is its own label.
 */
const toOption = (value: string) => ({ value, label: value });
/**
 * The English stage labels are lower case, so 'capture' becomes 'Capture' in the menu. Chinese
 * labels pass through unchanged.
 */
const capitalize = (word: string) => word.charAt(0).toUpperCase() + word.slice(1);

interface SkillFiltersProps {
  /** All skills, not only those that pass the filters. */
  skills: SkillListItem[];
  filter: SkillFilter;
  onFilterChange: (filter: SkillFilter) => void;
  viewMode: SkillViewMode;
  onViewModeChange: (mode: SkillViewMode) => void;
  onNewSkill: () => void;
  /**
   * When it is missing, the button for the classification is not drawn.
   */
  onClassify?: () => void;
  isClassifying: boolean;
}

/** The bar above the skill library. */
export function SkillFilters({
  skills,
  filter,
  onFilterChange,
  viewMode,
  onViewModeChange,
  onNewSkill,
  onClassify,
  isClassifying,
}: SkillFiltersProps) {
  const language = useLanguage();
  const text = FILTER_TEXT[language];
  // An empty or missing scenario becomes an empty list, which flatMap drops. The set then removes
  // duplicates and keeps the order of first appearance: 'winter', none, 'summer', 'winter' give
  // two options, 'winter' first.
  const scenarios = [...new Set(skills.flatMap(({ scenario }) => scenario || []))].map(toOption);
  const sources = SOURCES.map(({ id, label }) => ({ value: id, label: label[language] }));
  const stages = STAGES.map(({ id, label }) => ({ value: id, label: capitalize(label[language]) }));
  // Only the categories that a person can choose are offered. One that the classification alone
  // sets, such as 'coding', has no entry here.
  const categories = CATEGORIES.map(({ id }) => ({ value: id, label: getCategoryHeading(id, language) }));
  // The key names both the label and the field of the filter. The spread keeps the search text and
  // the other menus' choices, because the parent receives the filter as a whole.
  const dropdown = (key: 'source' | 'stage' | 'scenario' | 'category', options: FilterOption[]) => (
    <FilterDropdown
      label={text[key]}
      options={options}
      selected={filter[key]}
      onChange={(selected) => onFilterChange({ ...filter, [key]: selected })}
      allLabel={text.all}
    />
  );
  // The pressed state comes from the prop, so a click shows only once the parent has taken over
  // the new mode.
  const modeButton = (mode: SkillViewMode, label: string, Icon: typeof List) => (
    <IconButton
      label={label}
      aria-pressed={viewMode === mode}
      className="size-7"
      onClick={() => onViewModeChange(mode)}
    >
      <Icon />
    </IconButton>
  );

  return (
    <div className="flex flex-wrap items-center gap-2 border-b px-5 py-2.5 max-sm:px-3">
      <div className="relative min-w-44 flex-1 sm:max-w-64">
        <Search
          className="pointer-events-none absolute inset-y-0 left-2.5 my-auto size-4 text-faint"
          aria-hidden
        />
        <Input
          type="search"
          aria-label={text.search}
          placeholder={text.search}
          value={filter.search}
          onChange={(event) => onFilterChange({ ...filter, search: event.target.value })}
          className="pl-8"
        />
      </div>
      {dropdown('source', sources)}
      {dropdown('stage', stages)}
      {scenarios.length > 0 && dropdown('scenario', scenarios)}
      {dropdown('category', categories)}
      {onClassify && (
        <Button variant="outline" busy={isClassifying} onClick={onClassify}>
          {!isClassifying && <Sparkles />}
          {isClassifying ? text.classifying : text.autoClassify}
        </Button>
      )}
      <div className="ml-auto flex items-center gap-2">
        <div className="flex gap-0.5 rounded-md bg-muted p-0.5">
          {modeButton('grid', text.gridView, LayoutGrid)}
          {modeButton('list', text.listView, List)}
        </div>
        <Button onClick={onNewSkill}>
          <Plus />
          {text.newSkill}
        </Button>
      </div>
    </div>
  );
}
