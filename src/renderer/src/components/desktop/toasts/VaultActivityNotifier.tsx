import { useCallback, useEffect, useState } from 'react';
import { createPortal } from 'react-dom';

import type { TabId } from '../navigation/tabs';
import { type Activity, ActivityCard } from './ActivityCard';

const MOST_CARDS = 3;
/** They have buttons at the top right, where the cards would cover them. */
const VIEWS_WITH_BUTTONS = new Set<TabId>(['schedules', 'inbox', 'agent', 'skills', 'dashboard', 'memory']);

/** Notifications at the top right about vault changes by the agent or another program. Menus and dialogs cover them. */
export function VaultActivityNotifier({ view }: { view: TabId }) {
  const [activities, setActivities] = useState<Activity[]>([]);
  const remove = useCallback((id: string) => setActivities((all) => all.filter((one) => one.id !== id)), []);

  useEffect(
    () =>
      window.api.onVaultFileEvent((event) => {
        if (event.isSilent) return;
        const activity = { ...event, id: randomId() };
        setActivities((all) => add(all, activity).slice(-MOST_CARDS));
      }),
    [],
  );

  if (activities.length === 0) return null;
  return createPortal(
    <div className="activity-cards" data-in-title-bar={VIEWS_WITH_BUTTONS.has(view) || undefined}>
      {activities.map((activity) => (
        <ActivityCard key={activity.id} activity={activity} onRemove={remove} />
      ))}
    </div>,
    document.body,
  );
}

/** Removals are reported late: after a note or a folder was renamed, its new name stands last. */
function add(all: Activity[], activity: Activity): Activity[] {
  const last = all.at(-1)?.type;
  const isLate = activity.type === 'delete' && (last === 'create' || last === 'move');
  return all.toSpliced(isLate ? -1 : all.length, 0, activity);
}

const randomId = () => Array.from({ length: 7 }, () => Math.floor(Math.random() * 36).toString(36)).join('');
