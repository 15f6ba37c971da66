import { useEffect, useState } from 'react';

import { SETTINGS_TABS, type SettingsPanelProps } from '../components/settings/settings-tabs';
import { TabColumn } from '../components/settings/TabColumn';
import { Screens } from '../components/ui/Screens';
import { ViewHeading } from '../components/ui/ViewHeading';
import { useLanguage } from '../lib/language';

/** Tabs with forms that have a "Save" of their own. */
const FORM_TABS = ['general', 'tts', 'image', 'search'];

/** The tabs of the settings and the selected panel, which loads its settings whenever it appears. */
export function SettingsView(props: SettingsPanelProps) {
  const language = useLanguage();
  const [activeTab, setActiveTab] = useState(SETTINGS_TABS[0]!);
  // Whenever the view is hidden, which keeps its state: the settings open on their first tab.
  useEffect(() => () => setActiveTab(SETTINGS_TABS[0]!), []);

  return (
    <div className="flex h-full">
      <TabColumn activeTab={activeTab.id} onTabChange={setActiveTab} />
      <Screens shown={activeTab.id} kept={FORM_TABS}>
        {(id) => {
          const { title, description, panel: Panel } = SETTINGS_TABS.find((tab) => tab.id === id)!;
          return (
            <div className="min-w-0 flex-1 overflow-y-auto [scrollbar-gutter:stable]">
              <div className="mx-auto flex max-w-3xl flex-col gap-5 p-6 max-sm:p-3">
                <ViewHeading title={title[language]} description={description[language]} />
                <Panel {...props} />
              </div>
            </div>
          );
        }}
      </Screens>
    </div>
  );
}
