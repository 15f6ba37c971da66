import type { Language } from '../../../shared/types/settings';
import { Placeholder } from './Placeholder';

export function NotesView({ language }: { language: Language }) {
  return <Placeholder tab="notes" language={language} />;
}
