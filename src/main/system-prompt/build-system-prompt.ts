import type { SectionMeta } from '../../shared/types/system-prompt';
import { builtSection, type SystemPromptSection } from './section';
import { environmentSection } from './sections/environment';
import { identitySection } from './sections/identity';
import { imageGenSection } from './sections/image-gen';
import { languageSection } from './sections/language';
import { memoryPinnedSection } from './sections/memory-pinned';
import { outputStyleSection } from './sections/output-style';
import { principlesSection } from './sections/principles';
import { searchSection } from './sections/search';

/** The texts that replace the defaults, by section id. */
export type PromptCustomization = Record<string, string>;

export interface BuiltSection {
  id: string;
  content: string;
  isCustom: boolean;
}

export interface BuiltPrompt {
  content: string;
  /** Without the empty ones. */
  sections: BuiltSection[];
}

/** A placeholder without text: tools describe themselves, and dates and the like are added to each question. */
const emptySection = (meta: SectionMeta) => builtSection(meta, () => '');

/** The static prompt, which is the same for every turn, so that endpoints can reuse their prompt cache. */
export const SYSTEM_PROMPT_SECTIONS: readonly SystemPromptSection[] = [
  identitySection,
  outputStyleSection,
  principlesSection,
  languageSection,
  memoryPinnedSection,
  emptySection({ id: 'tools-guide', title: 'Tools Guide', editMode: 'auto', cacheable: false }),
  imageGenSection,
  searchSection,
  environmentSection,
];

export const PER_TURN_SECTIONS: readonly SystemPromptSection[] = [
  emptySection({ id: 'time', title: 'Current Date', editMode: 'fixed', cacheable: true }),
  emptySection({ id: 'session-guidance', title: 'Session Guidance', editMode: 'auto', cacheable: false }),
];

export const ALL_SECTIONS: readonly SystemPromptSection[] = [...SYSTEM_PROMPT_SECTIONS, ...PER_TURN_SECTIONS];

/** The system prompt of a run, before its goal and its skills are added. */
export const buildStaticSystemPrompt = (customization?: PromptCustomization): BuiltPrompt =>
  build(SYSTEM_PROMPT_SECTIONS, customization);

export const buildSystemPrompt = (customization?: PromptCustomization): BuiltPrompt =>
  build(ALL_SECTIONS, customization);

function build(list: readonly SystemPromptSection[], customization: PromptCustomization = {}): BuiltPrompt {
  const sections = list
    .map((section) => {
      const customText = Object.hasOwn(customization, section.id) ? customization[section.id] : undefined;
      const content = section.buildContent(customText);
      return { id: section.id, content, isCustom: Boolean(customText) };
    })
    .filter(({ content }) => content !== '');
  return { content: sections.map(({ content }) => content).join('\n\n'), sections };
}

/** What the editor of the system prompt lists. */
export const getSectionMeta = (): SectionMeta[] =>
  ALL_SECTIONS.map(({ id, title, editMode, cacheable }) => ({ id, title, editMode, cacheable }));

export const getDefaultCustomization = (): PromptCustomization =>
  Object.fromEntries(
    ALL_SECTIONS.filter(({ editMode }) => editMode === 'editable').map((section) => [
      section.id,
      section.defaultValue(),
    ]),
  );
