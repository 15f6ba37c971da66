import { Wrench } from 'lucide-react';

import { useToolCatalog } from '../use-skill-and-tool-lists';
import { ChipSelector } from './ChipSelector';
import { groupTools } from './group-tools';

/** Hidden when the tool catalog cannot be read. */
export function ToolSelector({ onSelect }: { onSelect: (name: string, label: string) => void }) {
  const catalog = useToolCatalog();
  if (catalog?.length === 0) return null;
  return (
    <ChipSelector
      icon={<Wrench />}
      label="Tools"
      placeholder="搜索工具..."
      nothingFound="未找到匹配的工具"
      find={(query) => groupTools(catalog ?? [], query)}
      toChoice={({ label, description, isAvailable }) => ({ name: label, description, isOff: !isAvailable })}
      onChoose={({ name, label }) => onSelect(name, label)}
    />
  );
}
