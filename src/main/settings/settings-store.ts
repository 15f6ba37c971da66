import { DEFAULT_SETTINGS } from '../../shared/default-settings';
import { appFolders } from '../app-folders';
import { openStore } from './open-store';
import { settingsPhrase } from './settings-phrase';

/** Every setting of the program; areas use the accessors of `config-store` where there is one. */
export const store = openStore(
  appFolders().data,
  { settings: DEFAULT_SETTINGS, activeConversationId: '' },
  settingsPhrase,
);

if (!Array.isArray(store.get('settings.providers'))) store.set('settings.providers', []);
