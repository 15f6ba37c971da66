import { Type } from 'typebox';

import { log } from '../logging/logger';
import { DEFAULT_CONTEXT_WINDOW } from '../model/token-estimation';
import {
  executeSubagent,
  executeSubagentsBatch,
  MAX_CONCURRENT_SUBAGENTS,
  type SubagentModel,
  type SubagentParent,
} from '../subagent/executor';
import { buildAgentListDescription, DEFAULT_AGENT } from '../subagent/registry';
import { maxResultTokens } from '../tool-results/limit-tool-result';
import { defineTool } from './define-tool';

const logger = log.scope('subagent');

const DESCRIPTION = `启动一个专业化子 Agent 执行任务，完成后返回结果。
子 Agent 拥有独立上下文，完成后只回传最终摘要，中间过程不进入主对话。

可用 Agent 类型：
${buildAgentListDescription()}

⚠️ 重要：子 Agent 没有任何对话记忆，看不到你与用户的当前对话。
你必须在 prompt 中写全子 Agent 完成任务所需的全部背景：
- 相关文件路径、笔记标题、代码位置
- 报错信息、约束条件、已尝试过的方案
- 用户的语言/风格要求（如"用中文回复"、"保持 frontmatter 格式一致"）
子 Agent 只有内置工具，没有 MCP 工具。
只写任务目标而不给背景，子 Agent 会盲目猜测并偏离意图。

批量并行：提供 tasks 数组可一次启动多个子 Agent 并发执行（上限 ${MAX_CONCURRENT_SUBAGENTS}，超出自动排队），适合多个相互独立的子任务（如并行分析多篇笔记、同时搜索多个方向）。每个子 Agent 的进度在前端独立展示，完成后结果聚合成数组返回。单任务用顶层 prompt/description 即可，无需 tasks。
要读很多文件时请分组：30 篇论文由 5 个子 Agent 各读 6 篇，比一篇一个省一半以上 token。

使用场景：
- 深度搜索/阅读多个文件 → research（只读），把大量搜索隔离在子上下文，避免污染主对话
- 多步骤任务（批量写/重组织、同时读写、分析）→ general-purpose
- 多个独立子任务 → 任意类型 + tasks 数组并发
- 单文件简单编辑 → 无需子 Agent，直接 write_file/edit_file`;

/** What each result has beside its text, and the least that a report is of use with. */
const FIELDS_TOKENS = 250;
const MIN_WORDS = 80;

const parameters = Type.Object({
  agent_type: Type.Optional(
    Type.String({
      default: DEFAULT_AGENT.agentType,
      description: '子 Agent 类型: research / general-purpose。默认 general-purpose',
    }),
  ),
  description: Type.String({ description: '3-5 词任务描述' }),
  prompt: Type.String({
    description:
      '给子 Agent 的完整任务指令。必须包含全部背景（文件路径、约束、语言要求），因为子 Agent 看不到当前对话',
  }),
  name: Type.Optional(
    Type.String({
      description: '给这个子 Agent 起个名字，用于 UI 展示（如 "vault-audit"）。不填则用 agent_type',
    }),
  ),
  tasks: Type.Optional(
    Type.Array(
      Type.Object({
        agent_type: Type.Optional(Type.String({ description: '该子 Agent 类型，默认 general-purpose' })),
        description: Type.String({ description: '3-5 词任务描述' }),
        prompt: Type.String({
          description: '该子 Agent 的完整任务指令（含全部背景，子 Agent 看不到当前对话）',
        }),
      }),
      { description: `并发执行的子任务列表（上限 ${MAX_CONCURRENT_SUBAGENTS} 并发）` },
    ),
  ),
});

/** A call with `tasks` needs nothing else. */
const accepts = Type.Object({
  ...parameters.properties,
  description: Type.String({ default: '' }),
  prompt: Type.String({ default: '' }),
});

interface SpawnDeps extends Pick<SubagentParent, 'sender' | 'beforeToolCall' | 'onTokens'> {
  /** Must not contain this tool, or sub-agents could start others without end. */
  getTools: SubagentParent['getTools'];
  getConfig: () => SubagentModel;
  /** What a sub-agent has to know beside its task. */
  describeSurroundings?: () => string;
  /** How long the conversation is by now, which leaves less room for the reports. */
  countUsedTokens?: () => number;
}

/** Lets the agent delegate one task, or several in parallel, to sub-agents with a context of their own. */
export const createSpawnSubagentTool = ({
  getConfig,
  describeSurroundings,
  countUsedTokens,
  ...run
}: SpawnDeps) =>
  defineTool({
    name: 'spawn_subagent',
    label: 'Spawn Sub-Agent',
    description: DESCRIPTION,
    parameters,
    accepts,
    parallel: true, // the tasks of a batch run in parallel as well
    async run({ agent_type, description, prompt, name, tasks = [] }, signal, toolCallId, { callCount }) {
      const config = getConfig();
      const surroundings = [
        describeSurroundings?.(),
        describeRoom(config, { callCount, usedTokens: countUsedTokens?.() }, tasks.length || 1),
      ]
        .filter(Boolean)
        .join('\n');
      const parent = { ...run, toolCallId, config, surroundings, signal };
      if (tasks.length > 0) return runBatch(tasks, parent);
      if (!prompt.trim()) return { error: 'prompt is missing' };

      const agentType = agent_type || DEFAULT_AGENT.agentType;
      const agentName = name || agentType;
      logger.debug(`Spawning ${agentType} agent "${agentName}": ${description}`);
      const result = await executeSubagent({ agentType, prompt, name: name || description }, parent);
      const { turns, toolCalls, success } = result;
      logger.info(`"${agentName}" completed: ${turns} turns, ${toolCalls} tool calls, success=${success}`);
      return { ...result, agentType, agentName, description };
    },
  });

/** How long a report may be, so that all of them are read whole. A word has some 1.5 tokens, as a Chinese character has. */
function describeRoom(
  { contextWindow }: SubagentModel,
  answer: { callCount: number; usedTokens?: number },
  reports: number,
): string {
  const room = maxResultTokens(contextWindow || DEFAULT_CONTEXT_WINDOW, answer);
  const tokens = room / reports - FIELDS_TOKENS;
  const words = Math.max(MIN_WORDS, Math.floor(tokens / 1.8 / 10) * 10);
  return `Your report may have up to ${words} words; what is longer loses its middle.`;
}

interface TaskParams {
  agent_type?: string;
  description: string;
  prompt: string;
}

async function runBatch(asked: readonly TaskParams[], parent: SubagentParent): Promise<object> {
  const tasks = asked.map(({ agent_type, description, prompt }) => ({
    agentType: agent_type || DEFAULT_AGENT.agentType,
    name: description,
    prompt,
  }));
  logger.info(`Spawning ${tasks.length} subagents in parallel`);
  const { results, totalDurationSeconds } = await executeSubagentsBatch(tasks, parent);
  const succeeded = results.filter(({ success }) => success).length;
  logger.info(
    `Batch of ${results.length} done in ${totalDurationSeconds.toFixed(1)}s: ${succeeded} succeeded`,
  );
  const named = results.map((result, index) => {
    const { agentType, name: description } = tasks[index] ?? {};
    return { ...result, agentType, agentName: agentType, description };
  });
  return { results: named, totalDurationSeconds };
}
