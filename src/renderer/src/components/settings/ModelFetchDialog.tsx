/*
 * Renders nothing, whatever props it gets, so neither onAdd nor onClose is called from here; the
 * props type still binds the callers.
 */
import type { Language, ProviderConfig } from '../../../../shared/types/settings';
import type { SelectedModelInfo } from '../../hooks/useModelProviderSettings';

interface ModelFetchDialogProps {
  open: boolean;
  providers: ProviderConfig[];
  onAdd: (providerId: string, models: SelectedModelInfo[]) => Promise<void>;
  onClose: () => void;
  language: Language;
}

/** Still to come. */
export function ModelFetchDialog(_props: ModelFetchDialogProps) {
  return null;
}
