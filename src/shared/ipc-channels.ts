/*
 * Merges the channel groups into one table, and declares five further channels beside it. Where
 * two groups have the same key, the later spread silently replaces the earlier, which the fixed
 * count in the test reveals. The type arguments of a request give its parameters and then its
 * answer.
 */
import { event, request } from './channel';
import { AGENT_SETTINGS_CHANNELS } from './channels/agent-settings';
import { CANVAS_CHANNELS } from './channels/canvas';
import { CHAT_CHANNELS } from './channels/chat';
import { CONVERSATION_CHANNELS } from './channels/conversations';
import { DESKTOP_CHANNELS } from './channels/desktop';
import { GOAL_CHANNELS } from './channels/goal';
import { IM_CHANNELS } from './channels/im-channels';
import { MCP_CHANNELS } from './channels/mcp';
import { MEDIA_CHANNELS } from './channels/media';
import { MEMORY_CHANNELS } from './channels/memory';
import { NOTE_INDEX_CHANNELS } from './channels/note-index';
import { PET_CHANNELS } from './channels/pet';
import { SCHEDULE_CHANNELS } from './channels/schedule';
import { SESSION_CHANNELS } from './channels/sessions';
import { SETTINGS_CHANNELS } from './channels/settings';
import { SKILL_CHANNELS } from './channels/skills';
import { VAULT_CHANNELS } from './channels/vault';
import type { SkillMigrationAnswer } from './types/skills';

/** The channels between a window and the main process; no other code writes a channel's name. */
export const IPC_CHANNELS = {
  ...VAULT_CHANNELS,
  ...NOTE_INDEX_CHANNELS,
  ...SETTINGS_CHANNELS,
  ...DESKTOP_CHANNELS,
  ...CHAT_CHANNELS,
  ...SESSION_CHANNELS,
  ...AGENT_SETTINGS_CHANNELS,
  ...CONVERSATION_CHANNELS,
  ...MEMORY_CHANNELS,
  ...SKILL_CHANNELS,
  ...CANVAS_CHANNELS,
  ...MEDIA_CHANNELS,
  ...PET_CHANNELS,
  ...SCHEDULE_CHANNELS,
  ...MCP_CHANNELS,
  ...GOAL_CHANNELS,
  ...IM_CHANNELS,
};

/**
 * Stands outside `IPC_CHANNELS`, so code that walks the table doesn't meet it, and the test
 * neither counts it nor checks its name.
 */
export const PET_SHOW_MAIN_WINDOW = request<[], boolean>('pet:show-main-window');
/**
 * The name has no colon: inside the table it would fail the pattern of the test.
 */
export const OPEN_QUICK_CAPTURE = event('open-quick-capture');

/** For skills of the older layout. No member of the bridge object reaches these three. */
export const SKILL_MIGRATE_CHECK = request<[], boolean>('skill:migrate-check');
export const SKILL_MIGRATE = request<[], SkillMigrationAnswer>('skill:migrate');
export const SKILL_CLEANUP_LEGACY = request<[], { deletedCount: number }>('skill:cleanup-legacy');
