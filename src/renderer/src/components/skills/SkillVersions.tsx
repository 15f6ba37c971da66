/*
 * Lists the stored versions of a skill in a collapsible section and offers to restore each one.
 * Opening the section starts a request, as does a new skill id or revision while it is open. The
 * restoring itself is left to the parent, whose new revision then reloads the list.
 */
import { useEffect, useState } from 'react';

import type { SkillVersion } from '../../../../shared/types/skills';
import { useText } from '../../lib/language';
import { createLogger } from '../../lib/logger';
import { Button } from '../ui/Button';
import { Collapsible } from '../ui/Collapsible';
import { PANEL_TEXT } from './skill-texts';

const logger = createLogger('SkillVersions');

interface SkillVersionsProps {
  skillId: string;
  /** Changes whenever the skill was stored, which may have added a version. */
  revision: unknown;
  onRestore: (timestamp: string) => void;
}

/** The earlier texts of a skill. They are loaded each time the section is opened. */
export function SkillVersions({ skillId, revision, onRestore }: SkillVersionsProps) {
  const text = useText(PANEL_TEXT);
  const [isOpen, setIsOpen] = useState(false);
  // Stays filled when the section is closed, so the count in the title appears after the first
  // load and remains.
  const [versions, setVersions] = useState<SkillVersion[]>([]);

  useEffect(() => {
    if (!isOpen) return;
    // Belongs to this run of the effect alone. The cleanup clears it, so a slow answer for an
    // earlier skill or revision cannot overwrite a newer list.
    let isCurrent = true;
    const load = async () => {
      // A failed request is logged and becomes an empty list, so the section shows the same text
      // as for a skill without versions.
      const found = await window.api.skillVersionsList(skillId).catch((error: unknown) => {
        logger.error('Failed to load versions:', error);
        return [];
      });
      if (isCurrent) setVersions(found);
    };
    void load();
    return () => {
      isCurrent = false;
    };
  }, [isOpen, skillId, revision]);

  const count = versions.length > 0 ? ` (${versions.length})` : '';
  return (
    <Collapsible title={`${text.versions}${count}`} open={isOpen} onOpenChange={setIsOpen}>
      {versions.length === 0 ? (
        <p className="px-5 py-2 text-xs text-muted-foreground">{text.noVersions}</p>
      ) : (
        <ul className="mt-1 max-h-48 divide-y overflow-y-auto rounded-md border">
          {versions.map(({ timestamp }) => (
            <li key={timestamp} className="flex items-center gap-2 py-1 pr-1 pl-3">
              <span className="min-w-0 flex-1 truncate font-mono text-xs">{timestamp}</span>
              <Button
                variant="ghost"
                size="sm"
                data-tip={text.restoreTip}
                onClick={() => onRestore(timestamp)}
              >
                {text.restore}
              </Button>
            </li>
          ))}
        </ul>
      )}
    </Collapsible>
  );
}
