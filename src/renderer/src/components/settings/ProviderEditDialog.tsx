/*
 * Renders nothing even while open is true, so neither onSave nor onClose is called from here.
 * Callers are still checked against the props type.
 */
import type { Language, ProviderConfig } from '../../../../shared/types/settings';
import type { SelectedModelInfo } from '../../hooks/useModelProviderSettings';

interface ProviderEditDialogProps {
  open: boolean;
  /** Null for a new provider. */
  provider: ProviderConfig | null;
  onSave: (provider: ProviderConfig, models: SelectedModelInfo[]) => Promise<void>;
  onClose: () => void;
  language: Language;
}

/** Still to come. */
export function ProviderEditDialog(_props: ProviderEditDialogProps) {
  return null;
}
