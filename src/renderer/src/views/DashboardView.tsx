import type { Language } from '../../../shared/types/settings';
import { Placeholder } from './Placeholder';

export function DashboardView({ language }: { language: Language }) {
  return <Placeholder tab="dashboard" language={language} />;
}
