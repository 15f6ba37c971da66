import { DEFAULT_SETTINGS } from '../../shared/default-settings';
import { appFolders } from '../app-folders';
import { openStore } from './open-store';

/** Every setting of the program; areas use the accessors of `config-store` where there is one. */
export const store = openStore(appFolders().data, { settings: DEFAULT_SETTINGS, activeConversationId: '' });
// Child processes inherit the environment, such as the agent's shell and MCP servers.
delete process.env.MARIGROVE_SETTINGS_KEY;

if (!Array.isArray(store.get('settings.providers'))) store.set('settings.providers', []);
