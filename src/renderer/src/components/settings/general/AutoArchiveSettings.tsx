import { Folder } from 'lucide-react';

import type { Language } from '../../../../../shared/types/settings';
import { useLoaded } from '../../../hooks/useLoaded';
import { useNotice } from '../../../hooks/useNotice';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { Badge } from '../../ui/Badge';
import { Button } from '../../ui/Button';
import { Input } from '../../ui/Input';
import { LoadFailure } from '../../ui/LoadFailure';
import { FormRow, Section } from '../../ui/Section';
import { SETTINGS_TEXT } from '../settings-text';

const MAX_DAYS = 365;
const SAVED_MS = 2000;

/** After how many idle days a conversation is archived; 0 means never. */
export function AutoArchiveSettings({ language }: { language: Language }) {
  const text = SETTINGS_TEXT[language];
  const days = useLoaded(async () => {
    const stored = await window.api.getConfig('autoArchiveDays');
    return typeof stored === 'number' ? stored : 0;
  });
  const [isSaved, showSaved] = useNotice(SAVED_MS);
  const save = async () => {
    await window.api.setConfig('autoArchiveDays', days.value).then(() => showSaved(true), reportUnsaved);
  };

  return (
    <Section title={text.autoArchiveTitle} icon={<Folder />} description={text.autoArchiveDesc}>
      {days.hasFailed && <LoadFailure language={language} onRetry={() => void days.reload()} />}
      {days.value !== undefined && (
        <div className="rounded-md border bg-popover px-3.5 py-3">
          <FormRow label={text.autoArchiveDays} description={text.autoArchiveHint}>
            <div className="flex items-center gap-2">
              <Input
                type="number"
                min={0}
                max={MAX_DAYS}
                className="w-20"
                value={String(days.value)} // a text, so that React also corrects "05"
                onChange={({ target }) => days.setValue(readDays(target.value))}
              />
              <Button onClick={() => void save()}>{isSaved ? text.autoArchiveSaved : text.save}</Button>
              {days.value === 0 && <Badge>{text.autoArchiveDisabled}</Badge>}
            </div>
          </FormRow>
        </div>
      )}
    </Section>
  );
}

const readDays = (typed: string): number => Math.min(MAX_DAYS, Math.max(0, Number.parseInt(typed, 10) || 0));
