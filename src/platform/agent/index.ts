export type { AgentTool, AgentToolResult } from './tool';
