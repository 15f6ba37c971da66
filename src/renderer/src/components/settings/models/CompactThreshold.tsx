/*
 * Offers preset token counts and a custom entry for the compaction threshold. The stored value is
 * loaded once, and until it arrives, or if loading fails, the default is shown. Choosing a preset
 * saves at once, whereas typing changes just the text, which `saveCustom` reads on Enter, on
 * leaving the field or on the button. The count and the text are kept apart, so an unfinished
 * entry does not alter the threshold in use.
 */
import { Archive } from 'lucide-react';
import { useEffect, useState } from 'react';

import { DEFAULT_AUTO_COMPACT_TOKEN_THRESHOLD } from '../../../../../shared/default-settings';
import { isComposing } from '../../../lib/composing';
import { useText } from '../../../lib/language';
import { readCount } from '../../../lib/read-count';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { Button } from '../../ui/Button';
import { Input } from '../../ui/Input';
import { FormRow, Section } from '../../ui/Section';
import { SegmentedControl } from '../../ui/SegmentedControl';
import { SETTINGS_TEXT } from '../settings-text';
import { COMPACT_THRESHOLD_PRESETS, isCompactThresholdPreset } from './compact-threshold';

interface Threshold {
  tokens: number;
  /** The text of the custom entry; null while that is closed. */
  custom: string | null;
}

/** The token count at which a conversation is compacted automatically. */
export function CompactThreshold() {
  const text = useText(SETTINGS_TEXT);
  const [threshold, setThreshold] = useState<Threshold>();
  const { tokens, custom } = threshold ?? { tokens: DEFAULT_AUTO_COMPACT_TOKEN_THRESHOLD, custom: null };

  useEffect(() => {
    window.api.getCompactThreshold().then(
      (stored) => {
        // 0 is not treated as a custom entry, so the field stays closed for it; 150000, which is
        // no preset, opens the field with that text.
        const isCustom = stored > 0 && !isCompactThresholdPreset(stored);
        // Race condition: a value that the person chose before the stored one arrived is newer.
        setThreshold((chosen) => chosen ?? { tokens: stored, custom: isCustom ? String(stored) : null });
      },
      () => {}, // the default stays in sight
    );
  }, []);

  // Shows the value before it is stored. If storing fails, that is reported and the chosen value
  // stays on screen.
  const save = (next: Threshold) => {
    setThreshold(next);
    window.api.setCompactThreshold(next.tokens).catch(reportUnsaved);
  };
  const saveCustom = () => {
    // An unusable text or 0 gives a falsy count and saves nothing; the text stays for correction.
    // `12.7` is saved as 12.
    const typed = readCount(custom ?? '');
    if (typed) save({ tokens: typed, custom });
  };
  const choose = (value: number | 'custom') => {
    // Opening the custom entry saves nothing. Text already there is kept; otherwise a preset such
    // as 200000 starts an empty field, and another count is filled in.
    if (value !== 'custom') save({ tokens: value, custom: null });
    else setThreshold({ tokens, custom: custom || (isCompactThresholdPreset(tokens) ? '' : String(tokens)) });
  };

  return (
    <Section title={text.compactThresholdTitle} icon={<Archive />} description={text.compactThresholdDesc}>
      <FormRow label={text.compactThresholdTitle}>
        <SegmentedControl
          value={custom === null ? tokens : 'custom'}
          options={[...COMPACT_THRESHOLD_PRESETS, { value: 'custom', label: text.compactThresholdCustom }]}
          onChange={choose}
        />
        {custom !== null && (
          <div className="flex max-w-sm animate-rise-in gap-2">
            <Input
              type="number"
              min={10_000}
              step={10_000}
              value={custom}
              placeholder={text.compactThresholdCustomHint}
              onChange={({ target }) => setThreshold({ tokens, custom: target.value })}
              onBlur={saveCustom}
              onKeyDown={(event) => {
                // While an input method is composing, Enter confirms the composition and must not
                // save.
                if (event.key === 'Enter' && !isComposing(event)) saveCustom();
              }}
            />
            <Button variant="outline" onClick={saveCustom}>
              {text.save}
            </Button>
          </div>
        )}
      </FormRow>
    </Section>
  );
}
