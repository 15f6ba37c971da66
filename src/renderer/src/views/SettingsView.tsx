import { type ReactNode, useState } from 'react';

import type {
  ColorTheme,
  Language,
  MessageDensity,
  ModelConfig,
  ProviderConfig,
  Theme,
} from '../../../shared/types/settings';
import { AppearanceSettingsPanel } from '../components/settings/appearance/AppearanceSettingsPanel';
import { CompanionSettingsPanel } from '../components/settings/companion/CompanionSettingsPanel';
import { DbDebugPanel } from '../components/settings/database/DbDebugPanel';
import { GeneralSettingsPanel } from '../components/settings/general/GeneralSettingsPanel';
import { GoalSettingsPanel } from '../components/settings/goal/GoalSettingsPanel';
import { ImageGenSettingsPanel } from '../components/settings/images/ImageGenSettingsPanel';
import { VectorMemoryPanel } from '../components/settings/memory/VectorMemoryPanel';
import { ModelSettingsPanel } from '../components/settings/models/ModelSettingsPanel';
import { ProviderSettingsPanel } from '../components/settings/providers/ProviderSettingsPanel';
import { ScheduleSettingsPanel } from '../components/settings/schedule/ScheduleSettingsPanel';
import { SearchSettingsPanel } from '../components/settings/search/SearchSettingsPanel';
import type { SettingsTabId } from '../components/settings/settings-tabs';
import { SETTINGS_TEXT } from '../components/settings/settings-text';
import { SkillsCompatSettings } from '../components/settings/skill-sources/SkillsCompatSettings';
import { TTSSettingsPanel } from '../components/settings/speech/TTSSettingsPanel';
import { TAB_HEADERS } from '../components/settings/tab-headers';
import { TabColumn } from '../components/settings/TabColumn';
import { ViewHeading } from '../components/ui/ViewHeading';
import { useLanguage } from '../lib/language';

export interface SettingsViewProps {
  vaultPath: string;
  onChangeVault: () => Promise<unknown>;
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

/** The tabs of the settings and the selected panel. Only that one is mounted, so each panel loads its settings anew. */
export function SettingsView(props: SettingsViewProps) {
  const language = useLanguage();
  const [activeTab, setActiveTab] = useState<SettingsTabId>('general');
  const header = TAB_HEADERS[activeTab];
  // A panel gets the properties that it names, out of all that the shell hands over.
  const panels: Record<SettingsTabId, () => ReactNode> = {
    general: () => <GeneralSettingsPanel {...props} />,
    appearance: () => <AppearanceSettingsPanel {...props} />,
    providers: () => <ProviderSettingsPanel {...props} />,
    models: () => <ModelSettingsPanel {...props} />,
    database: () => <DbDebugPanel />,
    schedule: () => <ScheduleSettingsPanel />,
    tts: () => <TTSSettingsPanel />,
    image: () => <ImageGenSettingsPanel />,
    search: () => <SearchSettingsPanel />,
    goal: () => <GoalSettingsPanel />,
    skills: () => <SkillsCompatSettings />,
    companion: () => <CompanionSettingsPanel />,
    'vector-memory': () => <VectorMemoryPanel models={props.models} />,
  };

  return (
    <div className="flex h-full">
      <TabColumn activeTab={activeTab} onTabChange={setActiveTab} text={SETTINGS_TEXT[language]} />
      <div key={activeTab} className="min-w-0 flex-1 overflow-y-auto [scrollbar-gutter:stable]">
        <div className="mx-auto flex max-w-3xl flex-col gap-5 p-6 max-sm:p-3">
          <ViewHeading
            title={language === 'zh' ? header.titleZh : header.titleEn}
            description={language === 'zh' ? header.descZh : header.descEn}
          />
          {panels[activeTab]()}
        </div>
      </div>
    </div>
  );
}
