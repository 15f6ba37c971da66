import { useLanguage } from '../lib/language';
import { Placeholder } from './Placeholder';

export function McpSettingsPanel() {
  return <Placeholder tab="mcp" language={useLanguage()} />;
}
