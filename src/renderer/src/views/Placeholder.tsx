/*
 * Fills a view with the icon of its tab and one fixed sentence in the given language.
 */
import type { Language } from '../../../shared/types/settings';
import { getTabs, type TabId } from '../components/desktop/navigation/tabs';
import { EmptyState } from '../components/ui/EmptyState';

const TEXT = { en: 'This view is still being built', zh: '此视图正在建设中' };

/** For a view that has no screen yet. */
export function Placeholder({ tab, language }: { tab: TabId; language: Language }) {
  // If getTabs returns no tab, the sentence stands without an icon.
  const Icon = getTabs([tab])[0]?.icon;
  return <EmptyState className="h-full" icon={Icon && <Icon />} title={TEXT[language]} />;
}
