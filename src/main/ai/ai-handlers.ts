/*
 * Connects the channels of the AI features with the functions that answer them: chat, replies to
 * waiting tool calls, the tool catalog, and model requests outside a conversation. Control goes
 * straight from a channel to its function, except for an abort, which is put together here from
 * two steps.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { getToolCatalog } from '../ai-tools/agent-tools';
import { pauseGoal } from '../goal/goal-service';
import { handle, handleFrom } from '../ipc/handle';
import { generateText, testConnection } from '../model/generate-text';
import { activeChatRuns } from '../sessions/active-chat-runs';
import { registerCompactionHandlers } from './compaction/handlers';
import { answerMessage } from './queue/queued-sends';
import { answerQuestion, confirmCommand, confirmProject } from './run/pending-replies';

export function registerAIHandlers(): void {
  handleFrom(IPC_CHANNELS.AI_STREAM_CHAT, answerMessage);
  handle(IPC_CHANNELS.AI_ABORT, (sessionId = '') => {
    // The goal is paused only when stop reports success, so an abort that comes after the run has
    // ended leaves the goal alone.
    if (activeChatRuns.stop(sessionId)) pauseGoal(sessionId);
  });
  handle(IPC_CHANNELS.AI_HIL_RESPONSE, answerQuestion);
  handle(IPC_CHANNELS.AI_BASH_CONFIRM_RESPONSE, confirmCommand);
  handle(IPC_CHANNELS.AI_PROJECT_CONFIRM_RESPONSE, confirmProject);

  handle(IPC_CHANNELS.AI_TOOLS_GET_CATALOG, getToolCatalog);
  handle(IPC_CHANNELS.AI_TEST_CONNECTION, testConnection);
  handle(IPC_CHANNELS.AI_GENERATE_TEXT, generateText);
  registerCompactionHandlers();
}
