/*
 * Defines the built-in kinds of sub-agent as plain data: a prompt, limits on tools and turns, and
 * for the judge a parser of its answer. A caller looks up a definition by its type, then applies
 * it with the functions at the end, which pick the tools and the model. Nothing here runs an agent
 * or counts its turns.
 */
import { askForWindowLanguage } from '../settings/window-language';
import { parseJudgeVerdict, type GoalJudgeVerdict } from './judge-verdict';

/** A kind of sub-agent. */
export interface AgentDefinition {
  agentType: string;
  /** Tells the main model what this agent is for. */
  whenToUse: string;
  /** Allowlist: when present, the agent gets only these tools. */
  tools?: readonly string[];
  /**
   * Taken away after the allowlist has been applied, so a name in both lists is denied.
   */
  disallowedTools?: readonly string[];
  maxTurns?: number;
  /** Overrides the caller's model. */
  model?: string;
  /**
   * A function rather than a text, so that the language of the window is asked for when the prompt
   * is needed and not when the module loads.
   */
  getSystemPrompt: () => string;
  /** Parses the agent's final text; throws when it is invalid. */
  outputParser?: (text: string) => unknown;
}

/**
 * Makes the parser required and gives its result a type, so a caller of the judge gets a
 * GoalJudgeVerdict instead of unknown.
 */
export interface ParsingAgent<Output> extends AgentDefinition {
  outputParser: (text: string) => Output;
}

/**
 * The research agent and the judge are kept from writing by this list alone, since neither has an
 * allowlist. A new tool that changes something must be added here, or both of them will get it.
 */
export const WRITING_TOOLS: readonly string[] = [
  'write_file',
  'edit_file',
  'bash',
  'create_canvas',
  'update_canvas',
  'publish_canvas',
  'text_to_speech',
  'generate_image',
  'capture_url',
  'save_memory',
  'create_skill',
  'update_skill',
  'snapshot_skill',
  'delete_skill',
];

const RESEARCH_SYSTEM_PROMPT = `你是 Marigrove AI 的搜索研究专家。
你擅长快速搜索和阅读文件、查询数据库、分析代码和笔记内容。

=== 只读模式 ===
你只能搜索和阅读文件，不能创建、编辑或删除任何文件。
你的任务是高效收集信息并汇报发现。

准则：
- 搜索要广泛，不要局限在一处
- 用 query_vault_db 查结构化数据和全文搜索
- 并行发起多个搜索请求以提升效率
- 最终输出简洁的研究报告，包含关键发现和引用来源
`;

const DEFAULT_SYSTEM_PROMPT = `你是 Marigrove AI 的通用任务代理。
完成分配给你的任务，并返回简洁的结果报告。

准则：
- 需要搜索时优先搜索，不要猜测
- 需要修改时先读取再修改
- 批量写/重组织时，逐文件先读后写，保持 frontmatter 格式一致
- 完成后汇报做了什么和发现了什么
`;

/**
 * The keys and the two verdicts named here are those that parseJudgeVerdict reads; another verdict
 * word would make it throw.
 */
const JUDGE_SYSTEM_PROMPT = `你是 Marigrove AI 的目标达成判断器（独立 judge）。
你的唯一职责：根据 agent 的工作产出，判断给定目标是否已【实质达成】。

判定原则：
- "done" 需有明确、可验证的证据（文件已写入、任务已完成、产出已交付等）
- 证据不足或目标仅部分完成时判定 "continue"，并简述还差什么
- 你是独立的第三方判断，不受 agent 自述影响——以实际产出为准

输出格式：只输出一个 JSON 对象，不要任何额外文本或代码块标记：
{"verdict":"done|continue","reason":"简述判定依据","confidence":0到1的数字}
`;

const REPORT_IN_ENGLISH = 'Write your report in English.';

/**
 * Being denied tools rather than allowed some, it also gets reading tools that are added later. In
 * the test, list_files and ask_user are left of five tools.
 */
export const RESEARCH_AGENT: AgentDefinition = {
  agentType: 'research',
  whenToUse: '搜索和阅读代码/笔记，回答关于代码库或知识库的问题。只读，不修改任何文件。',
  disallowedTools: WRITING_TOOLS,
  maxTurns: 30,
  getSystemPrompt: () => askForWindowLanguage(RESEARCH_SYSTEM_PROMPT, REPORT_IN_ENGLISH),
};

/**
 * Has neither list of tools, so filterTools passes everything it is given. It also stands in for
 * unknown types, which therefore run with writing tools.
 */
export const DEFAULT_AGENT: AgentDefinition = {
  agentType: 'general-purpose',
  whenToUse:
    '通用多步骤任务：批量写/重组织文件、同时读写、搜索和分析。除明确的只读研究（research）外都用它。',
  maxTurns: 50,
  getSystemPrompt: () => askForWindowLanguage(DEFAULT_SYSTEM_PROMPT, REPORT_IN_ENGLISH),
};

export const JUDGE_AGENT: ParsingAgent<GoalJudgeVerdict> = {
  agentType: 'goal-judge',
  whenToUse: '[内部调用] 独立评估当前目标是否实质达成，输出结构化 verdict',
  disallowedTools: WRITING_TOOLS,
  maxTurns: 3,
  getSystemPrompt: () => askForWindowLanguage(JUDGE_SYSTEM_PROMPT, 'Write the reason in English.'),
  outputParser: parseJudgeVerdict,
};

export const BUILTIN_AGENTS: readonly AgentDefinition[] = [RESEARCH_AGENT, DEFAULT_AGENT, JUDGE_AGENT];

/** Falls back to the general agent for unknown types, because models make some up. */
export const getAgentDefinition = (agentType: string): AgentDefinition =>
  BUILTIN_AGENTS.find((definition) => definition.agentType === agentType) ?? DEFAULT_AGENT;

/** Without the judge, which only the program itself asks. */
export const buildAgentListDescription = (): string =>
  [RESEARCH_AGENT, DEFAULT_AGENT]
    .map(({ agentType, whenToUse }) => `- ${agentType}: ${whenToUse}`)
    .join('\n');

/**
 * Keeps the order of the tools. With tools ['bash', 'ask_user'] and disallowedTools ['bash'], both
 * pass the first check and the second leaves ask_user.
 */
export const filterTools = <Tool extends { name: string }>(
  tools: readonly Tool[],
  { tools: allowed, disallowedTools: denied = [] }: Pick<AgentDefinition, 'tools' | 'disallowedTools'>,
): Tool[] => tools.filter(({ name }) => (!allowed || allowed.includes(name)) && !denied.includes(name));

export const resolveModelName = (
  { modelId }: { modelId: string },
  { model }: Pick<AgentDefinition, 'model'>,
): string => model ?? modelId;
