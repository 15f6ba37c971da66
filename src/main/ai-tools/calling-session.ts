import { AsyncLocalStorage } from 'node:async_hooks';

import type { AgentTool } from '../../platform/agent';
import type { MarigroveSessionManager } from '../sessions/session-manager';
import { runForAgent, type SubagentMemory } from '../vault/files/seen-files';
import { expectChanges } from '../vault/open-index';

interface Caller {
  session?: MarigroveSessionManager;
  /** Undefined for the agent of the conversation itself. */
  subagent?: SubagentMemory;
}

const callers = new AsyncLocalStorage<Caller>();

/** Most tools are shared by all runs. This is the conversation that the current call belongs to. */
export const callingSession = (): MarigroveSessionManager | undefined => callers.getStore()?.session;

/** The sub-agent that the current call comes from, if it is one. */
export const callingSubagent = (): SubagentMemory | undefined => callers.getStore()?.subagent;

export const callFrom =
  (session: MarigroveSessionManager | undefined, subagent?: SubagentMemory) =>
  (tool: AgentTool): AgentTool => ({
    ...tool,
    isHarmless: async (...call) =>
      callers.run({ session, subagent }, async () => (await tool.isHarmless?.(...call)) ?? false),
    fork: () => callFrom(session, subagent)(tool.fork?.() ?? tool),
    execute: async (...call) => {
      const digests = subagent ?? session;
      const agent = digests && { digests, answer: call[3] ?? {} };
      try {
        return await callers.run({ session, subagent }, () =>
          runForAgent(agent, () => tool.execute(...call)),
        );
      } finally {
        if (!tool.parallel) expectChanges();
      }
    },
  });
