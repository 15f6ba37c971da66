import type { ModelConfig } from '../../../../shared/types/settings';
import { useModelLists } from '../../services/model-lists';

/** The options of a drop-down of models, by record id. Where two providers have the same model, each is named. */
export function ModelOptions({ models }: { models: ModelConfig[] }) {
  const providers = useModelLists((lists) => lists.providers);
  const labels = models.map(({ name, modelId }) => `${name} (${modelId})`);
  return models.map(({ id, providerId }, index) => {
    const label = labels[index] ?? '';
    const isUnique = labels.indexOf(label) === labels.lastIndexOf(label);
    const provider = providers.find((one) => one.id === providerId)?.name;
    return (
      <option key={id} value={id}>
        {isUnique || !provider ? label : `${label} · ${provider}`}
      </option>
    );
  });
}
