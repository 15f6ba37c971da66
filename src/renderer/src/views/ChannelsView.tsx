import type { Language } from '../../../shared/types/settings';
import { Placeholder } from './Placeholder';

export function ChannelsView({ language }: { language: Language }) {
  return <Placeholder tab="channels" language={language} />;
}
