/*
 * Reads the stored choice of skill sources once, shows a switch for each known tool and writes the
 * whole choice back at each click. The state holds the full record and not only the listed tools,
 * because setConfig receives all of it under one key. Reading and writing both go through
 * window.api, and each handles its own failure: a failed read is logged, a failed write goes to
 * reportUnsaved.
 */
import { Folder, Sparkles } from 'lucide-react';
import { useEffect, useState } from 'react';

import { DEFAULT_SETTINGS } from '../../../../../shared/default-settings';
import type { SkillsCompatConfig } from '../../../../../shared/types/settings';
import { isRecord } from '../../../../../shared/values';
import { useLanguage } from '../../../lib/language';
import { createLogger } from '../../../lib/logger';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { Section } from '../../ui/Section';
import { Toggle } from '../../ui/Toggle';
import { SETTINGS_TEXT } from '../settings-text';

const logger = createLogger('SkillsCompatSettings');

/** Agent tools that keep skills in the home folder. */
const COMPAT_SOURCES: { id: keyof SkillsCompatConfig; label: string; icon: string; folder: string }[] = [
  { id: 'claude', label: 'Claude Code', icon: '🤖', folder: '~/.claude/skills' },
  { id: 'cursor', label: 'Cursor', icon: '📝', folder: '~/.cursor/skills' },
  { id: 'antigravity', label: 'Antigravity', icon: '🚀', folder: '~/.antigravity/skills' },
];

/** Chooses the other agent tools whose skills are to be used. Shows nothing until the stored choice is read. */
export function SkillsCompatSettings() {
  const language = useLanguage();
  const text = SETTINGS_TEXT[language];
  // Undefined means not read yet, or that reading failed. Partial, because a stored record may
  // lack some of the tools.
  const [sources, setSources] = useState<Partial<SkillsCompatConfig>>();

  // The empty dependency list reads once per mount. A stored record is taken as it is, without
  // merging in the defaults, which serve only when the value is no record at all.
  useEffect(() => {
    window.api.getConfig('skillsCompat').then(
      (stored) => setSources(isRecord(stored) ? stored : DEFAULT_SETTINGS.skillsCompat),
      (error) => logger.error('Failed to load the skill sources:', error),
    );
  }, []);
  // Has to stay below the hooks: React needs the same hooks in the same order at every render.
  if (!sources) return null;

  const toggle = (id: keyof SkillsCompatConfig) => {
    // A missing entry counts as off, so its first click gives true: { another: true } becomes {
    // another: true, cursor: true }. The spread keeps keys that have no switch here.
    const changed = { ...sources, [id]: sources[id] !== true };
    setSources(changed);
    // Runs after the state is set, so the switch moves without waiting for the write.
    window.api.setConfig('skillsCompat', changed).catch(reportUnsaved);
  };

  return (
    <Section title={text.skillsTitle} icon={<Sparkles />} description={text.skillsDesc}>
      <p className="text-sm">{text.skillsNotLoaded}</p>
      <ul className="-my-2 divide-y">
        {COMPAT_SOURCES.map(({ id, label, icon, folder }) => (
          <li key={id} className="flex items-center gap-3 py-3">
            <div className="min-w-0 flex-1">
              <p className="text-sm font-medium">
                <span aria-hidden>{icon}</span> {label}
              </p>
              <p className="mt-0.5 flex items-center gap-1.5 text-xs text-muted-foreground">
                <Folder className="size-3.5 shrink-0" aria-hidden />
                <span className="truncate font-mono">{folder}</span>
              </p>
            </div>
            <Toggle aria-label={label} on={sources[id] === true} onClick={() => toggle(id)} />
          </li>
        ))}
      </ul>
      <p className="rounded-md bg-muted px-3 py-2 text-xs text-muted-foreground">
        {text.skillsCompatNote}
        <br />
        {text.skillsIdPrefix}
        <code className="font-mono text-foreground">claude:skill-name</code>
        {language === 'zh' ? '）。' : ').'}
      </p>
    </Section>
  );
}
