/*
 * Lists the editable sections of the prompt beside an editor for the chosen one. The sections and
 * their defaults are loaded once, on mount, and a save reports back through `markStored` instead
 * of loading them again. Unsaved text is held by the drafts service, outside this component; it
 * decides which section opens first and whether leaving one needs a question.
 */
import { Sparkles } from 'lucide-react';
import { useEffect, useState } from 'react';
import { toast } from 'sonner';

import { EDITOR_TEXT, saySection, VIEW_TEXT } from '../components/agent/agent-texts';
import { PromptSectionEditor } from '../components/agent/PromptSectionEditor';
import { PromptSectionList, type SectionItem } from '../components/agent/PromptSectionList';
import { sectionDraft } from '../components/agent/section-draft';
import { askConfirm } from '../components/ui/ask';
import { EmptyState } from '../components/ui/EmptyState';
import { getLanguage, useLanguage } from '../lib/language';
import { createLogger } from '../lib/logger';
import { keepDraft, readDraft } from '../services/drafts';

const logger = createLogger('AgentView');

interface Prompt {
  sections: SectionItem[];
  defaults: Record<string, string>;
}

/**
 * Compares with undefined because an emptied field is a draft too.
 */
const hasDraft = (sectionId: string) => readDraft(sectionDraft(sectionId)) !== undefined;

async function loadPrompt(): Promise<Prompt> {
  const [meta, defaults] = await Promise.all([
    window.api.systemPromptGetMeta(),
    window.api.systemPromptGetDefaults(),
  ]);
  const sections = meta
    .filter(({ editMode }) => editMode === 'editable')
    .map(async ({ id, title }) => {
      // A null answer differs from the default and so counts as custom. A failed read counts as
      // not custom, which keeps one unreadable section from rejecting the whole list.
      const isCustom = await window.api.systemPromptGetSection(id).then(
        (stored) => stored !== (defaults[id] ?? ''),
        () => false,
      );
      return { id, title, isCustom };
    });
  return { sections: await Promise.all(sections), defaults };
}

/** The sections of the system prompt that the person may rewrite. */
export function AgentView() {
  const language = useLanguage();
  const [prompt, setPrompt] = useState<Prompt>();
  const [selectedId, setSelectedId] = useState<string>();
  // The state keeps the sections as loaded, and their wording is chosen at each render, so a
  // change of language needs no new load.
  const sections = (prompt?.sections ?? []).map((section) => saySection(section, language));
  const selected = sections.find(({ id }) => id === selectedId);

  useEffect(() => {
    const show = (loaded: Prompt) => {
      setPrompt(loaded);
      // A section with a draft goes before the first one, so that unsaved text comes back into
      // view.
      const unsaved = loaded.sections.find(({ id }) => hasDraft(id));
      setSelectedId((unsaved ?? loaded.sections[0])?.id);
    };
    loadPrompt().then(show, (error) => {
      // An empty prompt, unlike an undefined one, lets the empty state appear.
      setPrompt({ sections: [], defaults: {} });
      logger.error('Failed to load sections:', error);
      toast.error(VIEW_TEXT[getLanguage()].failedToLoadSections);
    });
  }, []);

  // Resolves to true when the section may be left. The draft is dropped only after the person
  // agrees; on a refusal it stays.
  const mayLeave = async () => {
    if (!selectedId || !hasDraft(selectedId)) return true;
    const isSure = await askConfirm((shown) => ({
      title: VIEW_TEXT[shown].unsavedChanges,
      variant: 'warning',
    }));
    if (isSure) keepDraft(sectionDraft(selectedId), undefined);
    return isSure;
  };
  // Compares with the loaded default, so saving exactly the default text takes the custom mark
  // away again.
  const markStored = (storedId: string, text: string) =>
    setPrompt(
      (current) =>
        current && {
          ...current,
          sections: current.sections.map((section) =>
            section.id === storedId
              ? { ...section, isCustom: text !== (current.defaults[storedId] ?? '') }
              : section,
          ),
        },
    );

  // The `key` gives each section an editor of its own, so no state of the editor passes from one
  // section to the next.
  return (
    <div className="flex h-full">
      <PromptSectionList
        sections={sections}
        selectedId={selectedId}
        onSelect={setSelectedId}
        onDirtyCheck={mayLeave}
      />
      {prompt && selected && (
        <PromptSectionEditor
          key={selected.id}
          sectionId={selected.id}
          sectionTitle={selected.title}
          onStored={markStored}
        />
      )}
      {prompt && !selected && (
        <EmptyState className="flex-1" icon={<Sparkles />} title={EDITOR_TEXT[language].selectSection} />
      )}
    </div>
  );
}
