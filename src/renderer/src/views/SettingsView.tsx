import { useState } from 'react';

import { SETTINGS_TABS, type SettingsPanelProps } from '../components/settings/settings-tabs';
import { TabColumn } from '../components/settings/TabColumn';
import { ViewHeading } from '../components/ui/ViewHeading';
import { useLanguage } from '../lib/language';

/** The tabs of the settings and the selected panel. Only that one is mounted, so each panel loads its settings anew. */
export function SettingsView(props: SettingsPanelProps) {
  const language = useLanguage();
  const [{ id, title, description, panel: Panel }, setActiveTab] = useState(SETTINGS_TABS[0]!);

  return (
    <div className="flex h-full">
      <TabColumn activeTab={id} onTabChange={setActiveTab} />
      <div key={id} className="min-w-0 flex-1 overflow-y-auto [scrollbar-gutter:stable]">
        <div className="mx-auto flex max-w-3xl flex-col gap-5 p-6 max-sm:p-3">
          <ViewHeading title={title[language]} description={description[language]} />
          <Panel {...props} />
        </div>
      </div>
    </div>
  );
}
