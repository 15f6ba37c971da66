/*
 * Shows the skills, filtered and grouped by category, as a grid or a list, and edits or creates
 * one in a sheet. The library hook supplies the list and changes to it. The sheet hook receives
 * that library and decides what is open, so opening, saving, restoring, deleting and leaving go
 * through its actions. The view itself holds the filter, the view mode and the classifying flag,
 * of which only the view mode is stored.
 */
import '../components/skills/skills.css';
import { X } from 'lucide-react';
import { useState } from 'react';

import type { SkillListItem } from '../../../shared/types/skills';
import { MascotSkillsRack } from '../components/mascots/MascotSkillsRack';
import { filterSkills, groupByCategory, NO_FILTER } from '../components/skills/filter-skills';
import { getCategoryHeading } from '../components/skills/skill-labels';
import { PANEL_TEXT, VIEW_TEXT } from '../components/skills/skill-texts';
import { SkillCard } from '../components/skills/SkillCard';
import { SkillDetailPanel } from '../components/skills/SkillDetailPanel';
import { SkillFilters, type SkillViewMode } from '../components/skills/SkillFilters';
import { SkillListRow } from '../components/skills/SkillListRow';
import { useSkillLibrary } from '../components/skills/useSkillLibrary';
import { useSkillSheet } from '../components/skills/useSkillSheet';
import { IconButton } from '../components/ui/Button';
import { EmptyState } from '../components/ui/EmptyState';
import { Sheet } from '../components/ui/Sheet';
import { useLanguage } from '../lib/language';

const VIEW_MODE_KEY = 'skills-view-mode';

/** The library of skills. One of them at a time opens in a sheet. */
export function SkillsView() {
  const language = useLanguage();
  const text = VIEW_TEXT[language];
  const library = useSkillLibrary();
  // The list is undefined until it has loaded. The default lets the filters be drawn at once,
  // while the empty state below checks `library.skills` itself and so does not call the library
  // empty too early.
  const { skills = [] } = library;
  const [filter, setFilter] = useState(NO_FILTER);
  // Anything but 'list', including no stored value, gives the grid. The function form reads the
  // storage at the first render only.
  const [viewMode, setViewMode] = useState<SkillViewMode>(() =>
    localStorage.getItem(VIEW_MODE_KEY) === 'list' ? 'list' : 'grid',
  );
  const [isClassifying, setIsClassifying] = useState(false);
  // `sheet.opening` is the key of the detail panel: when it changes, the panel is mounted anew and
  // starts without the state of the form before it.
  const { sheet, ...actions } = useSkillSheet(library);
  // Compares ids of the list with the name in the open document. It is undefined while a new skill
  // is created, and the panel then gets no `meta`.
  const selected = skills.find(({ id }) => id === sheet.skill?.meta.name);

  const classify = async () => {
    setIsClassifying(true);
    await library.classify();
    setIsClassifying(false);
  };
  const chooseViewMode = (mode: SkillViewMode) => {
    // Stored at once, so that the view opens in this mode the next time it is mounted.
    localStorage.setItem(VIEW_MODE_KEY, mode);
    setViewMode(mode);
  };

  // Both forms share the same props, but only the card of the grid gets a toggle.
  const draw = (skill: SkillListItem) => {
    const card = {
      skill,
      isSelected: sheet.isOpen && skill === selected,
      onOpen: () => void actions.openSkill(skill.id),
      onDelete: () => void actions.deleteSkill(skill.id),
    };
    // A skill without an `enabled` value counts as on: undefined gives false here and switches it
    // off. Only an explicit false gives true.
    const toggle = () => void library.changeMeta(skill.id, { enabled: skill.enabled === false });
    return viewMode === 'grid' ? (
      <SkillCard key={skill.id} {...card} onToggle={toggle} />
    ) : (
      <SkillListRow key={skill.id} {...card} />
    );
  };
  const shown = filterSkills(skills, filter);
  // With ['claude'] as the chosen sources this is true; with no source chosen, or with 'vault'
  // among them, it is false. It adds an explanation when skills exist but none passes the filter.
  const lacksSource = filter.source.length > 0 && !filter.source.includes('vault');

  return (
    <div className="flex h-full flex-col">
      <SkillFilters
        skills={skills}
        filter={filter}
        onFilterChange={setFilter}
        viewMode={viewMode}
        onViewModeChange={chooseViewMode}
        onNewSkill={() => void actions.createSkill()}
        onClassify={() => void classify()}
        isClassifying={isClassifying}
      />
      <div className="scroll-in-margin min-h-0 flex-1 overflow-y-auto py-5 pl-5 max-sm:py-3 max-sm:pr-0.5 max-sm:pl-3">
        {groupByCategory(shown).map(({ category, skills: grouped }) => (
          <section key={category} className={viewMode === 'grid' ? 'mb-7' : 'mx-auto mb-6 max-w-4xl'}>
            <h2 className="mb-2.5 text-sm font-semibold">
              {category ? getCategoryHeading(category, language) : text.uncategorized}{' '}
              <span className="font-normal text-faint">({grouped.length})</span>
            </h2>
            <ul className={viewMode === 'grid' ? 'skill-grid' : 'flex flex-col gap-1.5'}>
              {grouped.map(draw)}
            </ul>
          </section>
        ))}
        {library.skills && shown.length === 0 && (
          <div className="ui-empty min-h-full">
            <MascotSkillsRack />
            <EmptyState
              className="pt-4"
              title={skills.length === 0 ? text.emptyTitle : text.noResults}
              description={skills.length === 0 ? text.emptyDesc : lacksSource && text.noCompatDesc}
            />
          </div>
        )}
      </div>
      <Sheet
        open={sheet.isOpen}
        onOpenChange={() => void actions.leaveSheet()}
        label={sheet.skill?.meta.name ?? PANEL_TEXT[language].createSkill}
      >
        <SkillDetailPanel
          key={sheet.opening}
          isOpen={sheet.isOpen}
          skill={sheet.skill}
          draft={sheet.draft}
          meta={selected && { enabled: selected.enabled, category: selected.category }}
          onSave={actions.save}
          onDelete={(id) => void actions.deleteSkill(id)}
          onMetaChange={(id, meta) => void library.changeMeta(id, meta)}
          onRestore={actions.restore}
        />
        {/* Last, so that the focus begins in the form. */}
        <IconButton
          label={PANEL_TEXT[language].close}
          className="absolute top-3 right-3 size-7"
          onClick={() => void actions.leaveSheet()}
        >
          <X />
        </IconButton>
      </Sheet>
    </div>
  );
}
