import type { Language, ModelConfig } from '../../../../shared/types/settings';
import type { ModelEdits } from '../../hooks/useModelProviderSettings';

interface ModelEditDialogProps {
  open: boolean;
  model: ModelConfig | null;
  onSave: (edits: ModelEdits) => Promise<void>;
  onClose: () => void;
  language: Language;
}

/** Still to come. */
export function ModelEditDialog(_props: ModelEditDialogProps) {
  return null;
}
