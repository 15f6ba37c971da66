import { useEffect, useState } from 'react';

import type { ScheduleJob } from '../../../../../shared/types/schedule';
import type { MessageDensity } from '../../../../../shared/types/settings';
import { useTokenStore } from '../../../hooks/chat/useTokenStore';
import { useStoredSwitch } from '../../../hooks/useStoredSwitch';

/** Settings that the chat reads once, on mount. Those that cannot be read keep their default. */
export function useChatSettings() {
  const [density, setDensity] = useState<MessageDensity>('default');
  const [yoloMode, setYoloMode] = useStoredSwitch(window.api.getBashYoloMode, window.api.setBashYoloMode);
  const [scheduleJobs, setScheduleJobs] = useState<ScheduleJob[]>([]);

  useEffect(() => {
    const { api } = window;
    const keepDefault = () => {};
    api
      .getConfig('messageDensity')
      .then((stored) => setDensity((stored as MessageDensity) || 'default'), keepDefault);
    api.scheduleList().then(setScheduleJobs, keepDefault);
    api.getCompactThreshold().then((total) => useTokenStore.setState({ total }), keepDefault);
  }, []);

  return { density, yoloMode, toggleYolo: () => setYoloMode(!yoloMode), scheduleJobs };
}
