import '../components/skills/skills.css';
import { useEffect, useRef, useState } from 'react';

import type { Language } from '../../../shared/types/settings';
import type { SkillDocument, SkillListItem } from '../../../shared/types/skills';
import { MascotSkillsRack } from '../components/mascots/MascotSkillsRack';
import { filterSkills, groupByCategory, NO_FILTER } from '../components/skills/filter-skills';
import { getSkillDraft, setSkillDraft } from '../components/skills/skill-draft';
import type { SkillForm } from '../components/skills/skill-form';
import { getCategoryHeading } from '../components/skills/skill-labels';
import { PANEL_TEXT, VIEW_TEXT } from '../components/skills/skill-texts';
import { SkillCard } from '../components/skills/SkillCard';
import { SkillDetailPanel } from '../components/skills/SkillDetailPanel';
import { SkillFilters, type SkillViewMode } from '../components/skills/SkillFilters';
import { SkillListRow } from '../components/skills/SkillListRow';
import { loadSkill, useSkillLibrary } from '../components/skills/useSkillLibrary';
import { askConfirm } from '../components/ui/ask';
import { EmptyState } from '../components/ui/EmptyState';
import { Sheet } from '../components/ui/Sheet';

const VIEW_MODE_KEY = 'skills-view-mode';

interface OpenSheet {
  /** A React key for the panel. It stays when a new skill is saved, so that nothing typed meanwhile is lost. */
  opening: number;
  isOpen: boolean;
  /** Missing for a new skill. */
  skill?: SkillDocument;
  /** Unsaved text from an earlier visit. */
  draft?: SkillForm;
}

/** The library of skills. One of them at a time opens in a sheet. */
export function SkillsView({ language }: { language: Language }) {
  const text = VIEW_TEXT[language];
  const library = useSkillLibrary();
  const { skills = [] } = library;
  const [filter, setFilter] = useState(NO_FILTER);
  const [viewMode, setViewMode] = useState<SkillViewMode>(() =>
    localStorage.getItem(VIEW_MODE_KEY) === 'list' ? 'list' : 'grid',
  );
  const [isClassifying, setIsClassifying] = useState(false);
  const [sheet, setSheet] = useState<OpenSheet>({ opening: 0, isOpen: false });
  const isAsking = useRef(false);
  const selected = skills.find(({ id }) => id === sheet.skill?.meta.name);

  const openSheet = (skill?: SkillDocument, draft?: SkillForm) =>
    setSheet(({ opening }) => ({ opening: opening + 1, isOpen: true, skill, draft }));
  const closeSheet = () => {
    setSkillDraft(undefined);
    setSheet((current) => ({ ...current, isOpen: false }));
  };

  useEffect(() => {
    const draft = getSkillDraft();
    if (!draft) return;
    const reopen = async () => {
      // The text of a skill that is gone becomes a new one.
      openSheet(draft.skillId === undefined ? undefined : await loadSkill(draft.skillId), draft.form);
    };
    void reopen();
  }, []);

  const ask: typeof askConfirm = async (question) => {
    isAsking.current = true;
    const answer = await askConfirm(question);
    // The Escape that closed the question still reaches the sheet, which would ask again.
    setTimeout(() => (isAsking.current = false));
    return answer;
  };
  const mayDiscard = async () =>
    !getSkillDraft() ||
    ask({
      title: text.abandonConfirm,
      description: text.abandonDiscard,
      confirmLabel: text.discard,
      variant: 'warning',
    });
  const openSkill = async (id: string) => {
    if (!(await mayDiscard())) return;
    const skill = await loadSkill(id);
    if (skill) openSheet(skill);
  };
  const createSkill = async () => {
    if (await mayDiscard()) openSheet();
  };
  const leaveSheet = async () => {
    if (!isAsking.current && (await mayDiscard())) closeSheet();
  };
  const save = async (form: SkillForm) => {
    const { opening } = sheet;
    const saved = await library.save(sheet.skill?.meta.name, form);
    if (saved) setSheet((current) => (current.opening === opening ? { ...current, skill: saved } : current));
    return saved;
  };
  const restore = async (id: string, timestamp: string) => {
    if (!(await mayDiscard()) || !(await library.restore(id, timestamp))) return undefined;
    return loadSkill(id);
  };
  const deleteSkill = async (id: string) => {
    const name = skills.find((skill) => skill.id === id)?.name ?? id;
    const isSure = await ask({
      title: `${text.deleteSkill}「${name}」？`,
      description: text.deleteDescription,
      confirmLabel: text.deleteSkill,
      variant: 'destructive',
    });
    if (isSure && (await library.remove(id))) closeSheet();
  };
  const classify = async () => {
    setIsClassifying(true);
    await library.classify();
    setIsClassifying(false);
  };
  const chooseViewMode = (mode: SkillViewMode) => {
    localStorage.setItem(VIEW_MODE_KEY, mode);
    setViewMode(mode);
  };

  const draw = (skill: SkillListItem) => {
    const actions = {
      skill,
      isSelected: sheet.isOpen && skill === selected,
      onOpen: () => void openSkill(skill.id),
      onDelete: () => void deleteSkill(skill.id),
    };
    const toggle = () => void library.changeMeta(skill.id, { enabled: skill.enabled === false });
    return viewMode === 'grid' ? (
      <SkillCard key={skill.id} {...actions} onToggle={toggle} />
    ) : (
      <SkillListRow key={skill.id} {...actions} />
    );
  };
  const shown = filterSkills(skills, filter);
  const lacksSource = filter.source.length > 0 && !filter.source.includes('vault');

  return (
    <div className="flex h-full flex-col">
      <SkillFilters
        skills={skills}
        filter={filter}
        onFilterChange={setFilter}
        viewMode={viewMode}
        onViewModeChange={chooseViewMode}
        onNewSkill={() => void createSkill()}
        onClassify={() => void classify()}
        isClassifying={isClassifying}
        language={language}
      />
      <div className="min-h-0 flex-1 overflow-y-auto p-5 [scrollbar-gutter:stable] max-sm:p-3">
        {groupByCategory(shown).map(({ category, skills: grouped }) => (
          <section key={category} className={viewMode === 'grid' ? 'mb-7' : 'mx-auto mb-6 max-w-4xl'}>
            <h2 className="mb-2.5 text-sm font-semibold">
              {category ? getCategoryHeading(category) : text.uncategorized}{' '}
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
        onOpenChange={() => void leaveSheet()}
        label={sheet.skill?.meta.name ?? PANEL_TEXT[language].createSkill}
      >
        <SkillDetailPanel
          key={sheet.opening}
          isOpen={sheet.isOpen}
          skill={sheet.skill}
          draft={sheet.draft}
          meta={selected && { enabled: selected.enabled, category: selected.category }}
          language={language}
          onSave={save}
          onDelete={(id) => void deleteSkill(id)}
          onMetaChange={(id, meta) => void library.changeMeta(id, meta)}
          onRestore={restore}
        />
      </Sheet>
    </div>
  );
}
