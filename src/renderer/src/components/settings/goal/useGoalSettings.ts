import { useRef } from 'react';

import type { GoalSettings } from '../../../../../shared/types/settings';
import { withoutAbsent } from '../../../../../shared/values';
import { useLoaded } from '../../../hooks/useLoaded';
import { useNotice } from '../../../hooks/useNotice';
import { reportUnsaved } from '../../../lib/report-unsaved';

const SAVED_MS = 1500;

/** The settings of goal mode. Each change is shown at once and saved. */
export function useGoalSettings() {
  // The settings are saved as a whole, so each change builds on the newest ones, not on those of the last render.
  const newest = useRef<GoalSettings>(undefined);
  const { value, setValue, hasFailed, reload } = useLoaded(async () => {
    newest.current = await window.api.goalGetSettings();
    return newest.current;
  });
  const [isSaved, showSaved] = useNotice(SAVED_MS);

  /** A field whose value is undefined is removed. */
  const change = (part: Partial<GoalSettings>) => {
    if (!newest.current) return;
    newest.current = withoutAbsent({ ...newest.current, ...part });
    setValue(newest.current);
    window.api.goalSetSettings(newest.current).then(showSaved, reportUnsaved);
  };
  return { settings: value, change, isSaved, hasFailed, reload };
}
