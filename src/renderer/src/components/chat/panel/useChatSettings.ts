import { useEffect, useState } from 'react';

import type { ScheduleJob } from '../../../../../shared/types/schedule';
import type { MessageDensity } from '../../../../../shared/types/settings';
import { useTokenStore } from '../../../hooks/chat/useTokenStore';

/** Settings that the chat reads once, on mount. Those that cannot be read keep their default. */
export function useChatSettings() {
  const [density, setDensity] = useState<MessageDensity>('default');
  const [yoloMode, setYoloMode] = useState(false);
  const [scheduleJobs, setScheduleJobs] = useState<ScheduleJob[]>([]);

  useEffect(() => {
    const { api } = window;
    const keepDefault = () => {};
    api
      .getConfig('messageDensity')
      .then((stored) => setDensity((stored as MessageDensity) || 'default'), keepDefault);
    api.getBashYoloMode().then(setYoloMode, keepDefault);
    api.scheduleList().then(setScheduleJobs, keepDefault);
    api.getCompactThreshold().then((total) => useTokenStore.setState({ total }), keepDefault);
  }, []);

  const toggleYolo = async () => {
    await window.api.setBashYoloMode(!yoloMode);
    setYoloMode(!yoloMode);
  };
  return { density, yoloMode, toggleYolo, scheduleJobs };
}
