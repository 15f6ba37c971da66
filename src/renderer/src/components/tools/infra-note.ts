import { findTool, type ToolService } from '../../../../shared/built-in-tools';
import type { Language } from '../../../../shared/types/settings';

type Note = Record<Language, string>;

/** Services that are set up elsewhere: what a tool says that depends on one, while it is there and while it is not. */
const NOTES: Partial<Record<ToolService, [available: Note, missing?: Note]>> = {
  subagents: [
    { en: 'Controlled by the Subagent toggle (in Settings)', zh: '由 Subagent 总开关控制（见设置）' },
  ],
  search: [
    { en: 'Search provider configured', zh: '搜索 provider 已配置' },
    { en: 'No search provider configured', zh: '未配置搜索 provider' },
  ],
  images: [
    { en: 'Image provider configured', zh: '生图 provider 已配置' },
    { en: 'No image provider configured', zh: '未配置生图 provider' },
  ],
};

/** Says which other setting decides about a tool; empty for a tool that depends on none. */
export function getInfraNote(name: string, isAvailable: boolean, language: Language): string {
  const service = findTool(name)?.service;
  const [available, missing = available] = (service && NOTES[service]) ?? [];
  return (isAvailable ? available : missing)?.[language] ?? '';
}
