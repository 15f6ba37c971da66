/*
 * Edits the configuration of the pet as two layers: `stored`, which was last read or written, and
 * `changes`, which holds only what was altered since. What is shown is the second laid over the
 * first. Switches and the model choice add to `changes`; the two pet buttons and "Save" all go
 * through `write`, which stores both layers together and then empties the upper one.
 */
import { Heart, Moon, Sparkles } from 'lucide-react';
import { useState } from 'react';

import type { PetConfig } from '../../../../../shared/types/settings';
import { useLoaded } from '../../../hooks/useLoaded';
import { useNotice } from '../../../hooks/useNotice';
import { useText } from '../../../lib/language';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { useModelLists } from '../../../services/model-lists';
import { Button } from '../../ui/Button';
import { Select } from '../../ui/Input';
import { LoadFailure } from '../../ui/LoadFailure';
import { ModelOptions } from '../../ui/ModelOptions';
import { Section } from '../../ui/Section';
import { Toggle, ToggleRow } from '../../ui/Toggle';
import { SettingRow } from '../SettingRow';
import { SETTINGS_TEXT } from '../settings-text';
import { Unsaved } from '../Unsaved';
import { normalizeCompanionConfig } from './normalize-companion-config';

/**
 * Declared outside the component, so that `useLoaded` gets the same function at each render.
 * `write` uses it too, so both see a normalized configuration.
 */
const loadConfig = async () => normalizeCompanionConfig(await window.api.petGetConfig());

/** Wakes the pet and puts it away at once; the other settings are stored by the Save button. */
export function CompanionSettingsPanel() {
  const text = useText(SETTINGS_TEXT);
  const { value: stored, setValue: setStored, hasFailed, reload } = useLoaded(loadConfig);
  /** Waits for "Save", and is gone with the panel: a switch that was on there would look as if it held. */
  const [changes, setChanges] = useState<Partial<PetConfig>>({});
  const models = useModelLists((lists) => lists.models);
  const [isSaved, showSaved] = useNotice();

  // True while loading as well as after a failure. No switch is drawn before its value is known,
  // and the retry appears only after a failure.
  if (!stored) {
    return (
      <Section title={text.companionTitle} icon={<Heart />} description={text.companionDesc}>
        {hasFailed && <LoadFailure onRetry={() => void reload()} />}
      </Section>
    );
  }

  const config = { ...stored, ...changes };
  // Compares values and not the mere presence of a change: a switch turned on and off again leaves
  // an entry in `changes`, yet nothing counts as unsaved.
  const isChanged = Object.entries(config).some(([key, value]) => value !== stored[key as keyof PetConfig]);
  const change = (part: Partial<PetConfig>) => setChanges((earlier) => ({ ...earlier, ...part }));
  // Stores the waiting changes together with `part`. With `companionEnabled: true` waiting, a
  // click on the wake button writes that and `enabled: true` in one call. A failure rejects, and
  // the changes stay on screen as unsaved.
  const write = async (part: Partial<PetConfig> = {}) => {
    const wanted = { ...changes, ...part };
    // Puts this very object into the state, so that the last step can recognize it.
    setChanges(wanted);
    // Read again, because the companion may have been hidden by its own button since.
    const written = { ...(await loadConfig()), ...wanted };
    await window.api.petSetConfig(written);
    setStored(written);
    // A change made during the write creates a new object, which differs from `wanted` and is
    // kept. Emptying without this check would lose it.
    setChanges((latest) => (latest === wanted ? {} : latest));
  };
  const hasTooFewModels = models.length < 2;
  const tooFewModels = models.length === 0 ? text.noModelsForCompanion : text.needsSecondModel;
  // An embedding model cannot hold a conversation, so it is not offered.
  const chatModels = models.filter(({ kind }) => kind !== 'embedding');
  // The stored model may be gone from the list. The select then shows its placeholder, since its
  // value has to match one of the options.
  const isListed = chatModels.some(({ id }) => id === config.companionModelId);

  return (
    <Section title={text.companionTitle} icon={<Heart />} description={text.companionDesc}>
      <div className="flex flex-wrap gap-2">
        <Button onClick={() => void write({ enabled: true }).catch(reportUnsaved)}>
          <Sparkles aria-hidden />
          {text.wakePet}
        </Button>
        <Button variant="outline" onClick={() => void write({ enabled: false }).catch(reportUnsaved)}>
          <Moon aria-hidden />
          {text.tuckPet}
        </Button>
      </div>
      <SettingRow label={text.enablePet} hint="Marigrove AI">
        <Toggle on={config.enabled} onClick={() => change({ enabled: !config.enabled })} />
      </SettingRow>
      <SettingRow label={text.enableCompanion} hint={hasTooFewModels ? tooFewModels : undefined}>
        <ToggleRow
          on={config.companionEnabled}
          disabled={hasTooFewModels}
          onClick={() => change({ companionEnabled: !config.companionEnabled })}
        />
      </SettingRow>
      {config.companionEnabled && (
        <SettingRow label={text.companionModel}>
          <Select
            className="w-64"
            value={isListed ? config.companionModelId : ''}
            onChange={({ target }) => change({ companionModelId: target.value })}
          >
            <option value="">{text.companionModelPlaceholder}</option>
            <ModelOptions models={chatModels} />
          </Select>
        </SettingRow>
      )}
      <div className="flex items-center gap-3">
        <Button onClick={() => void write().then(showSaved, reportUnsaved)}>
          {isSaved ? text.companionSaved : text.save}
        </Button>
        {isChanged && <Unsaved />}
      </div>
    </Section>
  );
}
