import type { AgentTool } from '../../platform/agent';

/**
 * The tools that are not there yet, under the names that `agent-tools` gives them. Whoever makes one removes its line and
 * imports the real tool there; its place in the list is ready.
 */
type Absent = AgentTool | undefined;

export const memoryDrillTool: Absent = undefined;
export const saveMemoryTool: Absent = undefined;
