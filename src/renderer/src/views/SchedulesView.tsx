import type { Language } from '../../../shared/types/settings';
import { Placeholder } from './Placeholder';

interface SchedulesViewProps {
  language: Language;
  onOpenConversation: (id: string) => void;
}

export function SchedulesView({ language }: SchedulesViewProps) {
  return <Placeholder tab="schedules" language={language} />;
}
