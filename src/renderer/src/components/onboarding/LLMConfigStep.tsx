/*
 * Shows the presets in two grids and, once one is chosen, the form for its key and model. The
 * entries are held here and not in the form, so a typed key outlives the remount that another
 * preset causes. When the form continues, `makeRecords` turns the entries into a provider and a
 * model, which go to the parent together with the outcome of the test.
 */
import { ALL_PROVIDER_PRESETS, type ProviderPreset, readsImages } from '../../../../shared/model-presets';
import type { ModelConfig, ProviderConfig } from '../../../../shared/types/settings';
import { useForm } from '../../hooks/useDraft';
import { classNames } from '../../lib/class-names';
import { useLanguage } from '../../lib/language';
import { ProviderIcon } from '../ui/ProviderIcon';
import { type Endpoint, EndpointForm } from './EndpointForm';
import { LLM_CONFIG_TEXT } from './llm-config-texts';
import { StepHeading } from './StepHeading';

interface LLMConfigStepProps {
  onConfigured: (provider: ProviderConfig, model: ModelConfig, isAccepted: boolean | undefined) => void;
  onSkip: () => void;
}

/**
 * The two filters are exact opposites, so a preset with any other region, or none, still appears
 * in the second grid.
 */
const DOMESTIC = ALL_PROVIDER_PRESETS.filter(({ region }) => region === 'cn');
const INTERNATIONAL = ALL_PROVIDER_PRESETS.filter(({ region }) => region !== 'cn');

const NOTHING_TYPED: Endpoint = { presetId: '', baseURL: '', apiKey: '', modelId: '' };

/** Asks for the first LLM endpoint: the provider, its API key and a model. */
export function LLMConfigStep({ onConfigured, onSkip }: LLMConfigStepProps) {
  const language = useLanguage();
  const text = LLM_CONFIG_TEXT[language];
  const { value: endpoint, change: setEndpoint } = useForm(NOTHING_TYPED);
  const preset = ALL_PROVIDER_PRESETS.find(({ id }) => id === endpoint.presetId);

  // Keeps the key but replaces address and model, even if the person typed them. The default of ''
  // is needed because the form calls `trim` on each entry. Choosing the same preset again resets
  // both without a remount, as the form's key stays the same.
  const choose = ({ id, baseURL, defaultModelId = '' }: ProviderPreset) =>
    setEndpoint({ ...endpoint, presetId: id, baseURL, modelId: defaultModelId });
  // Comparing by identity works because the filtered lists and `find` yield the same preset
  // objects.
  const grid = (title: string, presets: ProviderPreset[]) => (
    <section className="mt-6" aria-label={title}>
      <h2 className="text-sm font-medium text-muted-foreground">{title}</h2>
      <div className="mt-2 grid grid-cols-2 gap-2 sm:grid-cols-4">
        {presets.map((each) => (
          <PresetCard key={each.id} preset={each} isChosen={each === preset} onChoose={() => choose(each)} />
        ))}
      </div>
    </section>
  );

  return (
    <>
      <StepHeading title={text.title} subtitle={text.subtitle} />
      {grid(text.domestic, DOMESTIC)}
      {grid(text.international, INTERNATIONAL)}
      {preset && (
        <EndpointForm
          key={preset.id}
          preset={preset}
          endpoint={endpoint}
          onChange={setEndpoint}
          onSkip={onSkip}
          onContinue={(isAccepted) =>
            onConfigured(...makeRecords(preset.name[language], endpoint), isAccepted)
          }
        />
      )}
    </>
  );
}

function PresetCard({
  preset,
  isChosen,
  onChoose,
}: {
  preset: ProviderPreset;
  isChosen: boolean;
  onChoose: () => void;
}) {
  const language = useLanguage();
  return (
    <button
      type="button"
      aria-pressed={isChosen}
      onClick={onChoose}
      className={classNames(
        'flex h-20 flex-col items-center gap-1.5 rounded-lg border px-2 pt-3.5 text-center text-xs leading-4 transition-colors focus-visible:-outline-offset-1',
        isChosen
          ? 'border-primary bg-primary/10 font-medium text-primary'
          : 'bg-popover hover:border-border-strong hover:bg-accent',
      )}
    >
      <ProviderIcon providerId={preset.id} size={20} className="shrink-0" />
      <span className="line-clamp-2">{preset.name[language]}</span>
    </button>
  );
}

/**
 * Builds the pair to be saved, with fresh IDs and without outer blanks: a key typed as ' sk-1 ' is
 * saved as 'sk-1'.
 */
function makeRecords(name: string, endpoint: Endpoint): [ProviderConfig, ModelConfig] {
  // `map` returns a plain array of strings; the cast restores the fixed length of three, in the
  // same order as the names on the left.
  const [baseURL, apiKey, modelId] = [endpoint.baseURL, endpoint.apiKey, endpoint.modelId].map((text) =>
    text.trim(),
  ) as [string, string, string];
  const supportsVision = readsImages(modelId);
  const provider = {
    id: crypto.randomUUID(),
    name,
    baseURL,
    apiKey,
    enabled: true,
    createdAt: Date.now(),
  };
  // `providerId` ties the model to the provider above, so that one must be built first.
  // `supportsVision` is left out, not set to false, when the model is not known to read images.
  const model = {
    id: crypto.randomUUID(),
    providerId: provider.id,
    modelId,
    name: modelId,
    role: 'primary' as const,
    isDefault: true,
    ...(supportsVision && { supportsVision }),
  };
  return [provider, model];
}
