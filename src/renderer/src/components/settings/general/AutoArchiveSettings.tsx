/*
 * Loads the number of days, lets the user type another and stores it on submit. The typed number
 * lies over the stored one until it is saved, and the field gets both, so it can tell that
 * something waits. If storing fails, the typed number stays and the failure is reported.
 */
import { Folder } from 'lucide-react';
import { useState } from 'react';

import { DEFAULT_AUTO_ARCHIVE_DAYS } from '../../../../../shared/default-settings';
import { useLoaded } from '../../../hooks/useLoaded';
import { useNotice } from '../../../hooks/useNotice';
import { useText } from '../../../lib/language';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { Badge } from '../../ui/Badge';
import { Button } from '../../ui/Button';
import { Input } from '../../ui/Input';
import { LoadFailure } from '../../ui/LoadFailure';
import { FormRow, Section } from '../../ui/Section';
import { SETTINGS_TEXT } from '../settings-text';

const MAX_DAYS = 365;

/** After how many idle days a conversation is archived; 0 means never. */
export function AutoArchiveSettings() {
  const text = useText(SETTINGS_TEXT);
  const stored = useLoaded(async () => {
    const days = await window.api.getConfig('autoArchiveDays');
    // Checks the type and not the truth of the value, because a stored 0 is a valid choice that
    // must not turn into the default.
    return typeof days === 'number' ? days : DEFAULT_AUTO_ARCHIVE_DAYS;
  });
  // Undefined means that nothing waits to be saved, which is different from a typed 0.
  const [typed, setTyped] = useState<number>();
  const days = typed ?? stored.value;
  const [isSaved, showSaved] = useNotice();
  const save = async () => {
    await window.api.setConfig('autoArchiveDays', days);
    stored.setValue(days);
    // Typing may go on during the save. If 12 was sent and the field now says 20, the 20 stays as
    // unsaved.
    setTyped((latest) => (latest === days ? undefined : latest));
    showSaved();
  };

  return (
    <Section title={text.autoArchiveTitle} icon={<Folder />} description={text.autoArchiveDesc}>
      {stored.hasFailed && <LoadFailure onRetry={() => void stored.reload()} />}
      {stored.value !== undefined && (
        <div className="rounded-md border bg-popover px-3.5 py-3">
          <FormRow label={text.autoArchiveDays} description={text.autoArchiveHint}>
            <form
              className="flex items-center gap-2"
              onSubmit={(event) => {
                // Otherwise the browser would submit the form itself and load a page.
                event.preventDefault();
                save().catch(reportUnsaved);
              }}
            >
              <Input
                type="number"
                min={0}
                max={MAX_DAYS}
                className="w-20"
                stored={String(stored.value)}
                value={String(days)} // a text, so that React also corrects "05"
                onChange={({ target }) => setTyped(readDays(target.value))}
              />
              <Button type="submit">{isSaved ? text.autoArchiveSaved : text.save}</Button>
              {days === 0 && <Badge>{text.autoArchiveDisabled}</Badge>}
            </form>
          </FormRow>
        </div>
      )}
    </Section>
  );
}

/**
 * Whole days from 0 to `MAX_DAYS`. An empty field gives NaN and so 0, "-5" is raised to 0, "12.7"
 * loses its fraction and "400" becomes 365.
 */
const readDays = (typed: string): number => Math.min(MAX_DAYS, Math.max(0, Number.parseInt(typed, 10) || 0));
