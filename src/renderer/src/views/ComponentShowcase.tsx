import { useLanguage } from '../lib/language';
import { Placeholder } from './Placeholder';

export function ComponentShowcase() {
  return <Placeholder tab="showcase" language={useLanguage()} />;
}
