/*
 * Shows the provider presets as two groups of buttons, split by region, and marks the one that
 * fits the entered base URL. The mark is not stored: it is worked out from the URL on each render,
 * so typing another address can move it. A click only hands the preset to the parent, which then
 * changes the URL.
 */
import {
  ALL_PROVIDER_PRESETS,
  CUSTOM_PROVIDER_PRESET,
  matchProviderPreset,
  type ProviderPreset,
} from '../../../../../shared/model-presets';
import { classNames } from '../../../lib/class-names';
import { useLanguage } from '../../../lib/language';
import { ProviderIcon } from '../../ui/ProviderIcon';
import { SETTINGS_TEXT } from '../settings-text';

/**
 * Split once, when the module loads. The two conditions are exact opposites, so a preset with
 * another region, or with none, lands in the second group and no preset is lost or shown twice.
 */
const DOMESTIC = ALL_PROVIDER_PRESETS.filter(({ region }) => region === 'cn');
const INTERNATIONAL = ALL_PROVIDER_PRESETS.filter(({ region }) => region !== 'cn');

interface PresetChipsProps {
  label: string;
  /** The entered base URL: the preset with the same one is shown as selected. */
  baseURL: string;
  onSelect: (preset: ProviderPreset) => void;
}

/** The known providers; one click fills in the endpoint. */
export function PresetChips({ label, baseURL, onSelect }: PresetChipsProps) {
  const language = useLanguage();
  const text = SETTINGS_TEXT[language];
  // An address that fits no preset marks the custom one. The chips compare with === below, so this
  // must be an object out of the preset list itself; an equal copy would leave every chip
  // unmarked.
  const chosen = matchProviderPreset(baseURL) ?? CUSTOM_PROVIDER_PRESET;
  // Called as a plain function, not used as a component: a component defined in here would be a
  // new type on each render, and React would mount its buttons anew and lose the focus.
  const group = (title: string, presets: ProviderPreset[]) => (
    <div role="group" aria-label={title}>
      <div className="text-xs text-muted-foreground">{title}</div>
      <div className="mt-1.5 flex flex-wrap gap-1.5">
        {presets.map((preset) => (
          <button
            key={preset.id}
            type="button"
            aria-pressed={preset === chosen}
            onClick={() => onSelect(preset)}
            className={classNames(
              'flex h-7 items-center gap-1.5 rounded-full border px-2.5 text-xs transition-colors select-none',
              preset === chosen
                ? 'border-primary bg-primary/10 text-primary'
                : 'bg-popover text-muted-foreground hover:bg-accent hover:text-accent-foreground',
            )}
          >
            <ProviderIcon providerId={preset.id} size={13} className="shrink-0" />
            {preset.name[language]}
          </button>
        ))}
      </div>
    </div>
  );
  return (
    <div role="group" aria-label={label} className="flex flex-col gap-1.5">
      <div className="text-sm font-medium">{label}</div>
      <div className="flex flex-col gap-3 rounded-md border bg-muted/40 p-3">
        {group(`🇨🇳 ${text.domesticProviders}`, DOMESTIC)}
        {group(`🌐 ${text.internationalProviders}`, INTERNATIONAL)}
      </div>
    </div>
  );
}
