import { useStoredSetting } from './useStoredSetting';

const isTrue = (stored: string | null) => stored === 'true';

/** Whether the navigation rail is expanded. */
export const useRailExpanded = () => useStoredSetting('desktop_nav_expanded', isTrue);
