import { contextWindowOf } from '../../model/choose-model';
import type { ModelSetting } from '../../model/model-access';
import { resolveTriggerLine } from '../../model/token-estimation';
import { getAutoCompactTokenThreshold } from '../../settings/config-store';

/** The share of the context window that counts as the threshold where none is set. */
export const AUTO_COMPACT_THRESHOLD = 0.85;

/** The token count at which a conversation with this model is compacted. */
export function compactionLimitOf({
  modelId,
  providerId,
}: Pick<ModelSetting, 'modelId' | 'providerId'>): number {
  const contextWindow = contextWindowOf(modelId, providerId);
  const threshold = getAutoCompactTokenThreshold();
  const userThreshold = threshold > 0 ? threshold : Math.floor(contextWindow * AUTO_COMPACT_THRESHOLD);
  return resolveTriggerLine({ userThreshold, contextWindow });
}
