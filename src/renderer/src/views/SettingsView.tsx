import type {
  ColorTheme,
  Language,
  MessageDensity,
  ModelConfig,
  ProviderConfig,
  Theme,
} from '../../../shared/types/settings';
import { Placeholder } from './Placeholder';

export interface SettingsViewProps {
  vaultPath: string;
  onChangeVault: () => Promise<void>;
  inboxPath: string;
  onInboxPathChange: (path: string) => void;
  onSaveInboxPath: () => Promise<void>;
  vaultFolders: string[];
  themeSetting: Theme;
  onThemeChange: (theme: Theme) => void;
  colorTheme: ColorTheme;
  onColorThemeChange: (theme: ColorTheme) => void;
  messageDensity: MessageDensity;
  onDensityChange: (density: MessageDensity) => void;
  conversationPreviewLines: number;
  onPreviewLinesChange: (lines: number) => void;
  language: Language;
  onLanguageChange: (language: Language) => void;
  models: ModelConfig[];
  providers: ProviderConfig[];
  defaultModelId: string;
  onEditModel: (model: ModelConfig) => void;
  onDeleteModel: (id: string) => void;
  onSetDefault: (id: string) => void;
  onDuplicateModel: (model: ModelConfig) => void;
  onRoleChange: (id: string, role: ModelConfig['role']) => void;
  onAddProvider: () => void;
  onEditProvider: (provider: ProviderConfig) => void;
  onDeleteProvider: (id: string) => void;
  onAddModelsFromProvider: () => void;
  onStartOnboarding?: () => void;
}

export function SettingsView({ language }: SettingsViewProps) {
  return <Placeholder tab="settings" language={language} />;
}
