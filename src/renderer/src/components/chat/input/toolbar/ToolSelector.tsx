/*
 * Offers the tool catalog in a ChipSelector, grouped and filtered by groupTools, and reports the
 * name and label of the chosen tool.
 */
import { Wrench } from 'lucide-react';

import { useLanguage } from '../../../../lib/language';
import { useToolCatalog } from '../use-skill-and-tool-lists';
import { ChipSelector } from './ChipSelector';
import { groupTools } from './group-tools';

const TEXT = {
  en: { label: 'Tools', placeholder: 'Search tools...', nothingFound: 'No matching tool' },
  zh: { label: '工具', placeholder: '搜索工具...', nothingFound: '未找到匹配的工具' },
};

/** Hidden when the tool catalog cannot be read. */
export function ToolSelector({ onSelect }: { onSelect: (name: string, label: string) => void }) {
  const language = useLanguage();
  const catalog = useToolCatalog();
  // An undefined catalog is still loading: the button keeps its place and the list is empty until
  // then.
  if (catalog?.length === 0) return null;
  // People see and search the label, while onSelect also gets the name. Unavailable tools are
  // listed as off.
  return (
    <ChipSelector
      icon={<Wrench />}
      {...TEXT[language]}
      find={(query) => groupTools(catalog ?? [], query, language)}
      toChoice={({ label, description, isAvailable }) => ({ name: label, description, isOff: !isAvailable })}
      onChoose={({ name, label }) => onSelect(name, label)}
    />
  );
}
