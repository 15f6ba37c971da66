import { AsyncLocalStorage } from 'node:async_hooks';

import type { AgentTool } from '../../platform/agent';
import type { MarigroveSessionManager } from '../sessions/session-manager';

const sessions = new AsyncLocalStorage<MarigroveSessionManager | undefined>();

/** Most tools are shared by all runs. This is the conversation that the current call belongs to. */
export const callingSession = (): MarigroveSessionManager | undefined => sessions.getStore();

export const callFrom =
  (session: MarigroveSessionManager | undefined) =>
  (tool: AgentTool): AgentTool => ({
    ...tool,
    execute: (...call) => sessions.run(session, () => tool.execute(...call)),
  });
