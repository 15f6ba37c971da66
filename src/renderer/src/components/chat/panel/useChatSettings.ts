import { useEffect, useState } from 'react';

import type { ScheduleJob } from '../../../../../shared/types/schedule';
import type { MessageDensity } from '../../../../../shared/types/settings';
import { useTokenStore } from '../../../hooks/chat/useTokenStore';
import { useStoredSwitch } from '../../../hooks/useStoredSwitch';

/** What the chat reads on mount: settings and the scheduled tasks. Those that cannot be read keep their default. */
export function useChatSettings() {
  const [density, setDensity] = useState<MessageDensity>('default');
  const [yoloMode, setYoloMode] = useStoredSwitch(window.api.getBashYoloMode, window.api.setBashYoloMode);
  const [scheduleJobs, setScheduleJobs] = useState<ScheduleJob[] | null>(null);

  useEffect(() => {
    const { api } = window;
    const keepDefault = () => {};
    api
      .getConfig('messageDensity')
      .then((stored) => setDensity((stored as MessageDensity) || 'default'), keepDefault);
    api.getCompactThreshold().then((total) => useTokenStore.setState({ total }), keepDefault);
    const loadJobs = () => void api.scheduleList().then(setScheduleJobs, keepDefault);
    loadJobs();
    return window.internal?.onScheduledJobsChanged(loadJobs); // the agent can plan tasks, too
  }, []);

  return { density, yoloMode, toggleYolo: () => setYoloMode(!yoloMode), scheduleJobs };
}
