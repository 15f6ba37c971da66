import type { AgentTool } from '../../platform/agent';

/**
 * Placeholders for tools that are not implemented yet. To add one, remove its line here and import the real tool in
 * `agent-tools`, where it already has its place in the list.
 */
type Absent = AgentTool | undefined;

export const memoryDrillTool: Absent = undefined;
export const saveMemoryTool: Absent = undefined;
