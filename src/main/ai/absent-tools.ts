import type { AgentTool } from '../../platform/agent';

/**
 * The tools that are not there yet, under the names that `agent-tools` gives them. Whoever makes one removes its line and
 * imports the real tool there; its place in the list is ready.
 */
type Absent = AgentTool | undefined;

export const memoryDrillTool: Absent = undefined;
export const saveMemoryTool: Absent = undefined;

export const listSkillsTool: Absent = undefined;
export const loadSkillTool: Absent = undefined;
export const createSkillTool: Absent = undefined;
export const createUpdateSkillTool = (_getProjectName: () => string | undefined): Absent => undefined;
export const snapshotSkillTool: Absent = undefined;
export const deleteSkillTool: Absent = undefined;
