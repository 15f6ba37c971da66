/*
 * Sorts the skills of a vault into categories by asking a chat model once. The skill names and
 * descriptions go into a prompt, the JSON object in the answer is read, and the entries that fit a
 * loaded skill are saved as metadata. `batchClassify` does the saving and also serves callers that
 * bring their own categories. Nothing is saved when the request fails or no entry fits.
 */
import { startOf } from '../../shared/cut-text';
import { FAILURES, errorOf } from '../../shared/failures';
import { findJson } from '../../shared/json-in-answer';
import { messageOf, parseRecord } from '../../shared/values';
import { log } from '../logging/logger';
import { askOnce } from '../model/ask-once';
import { chooseChatModel } from '../model/choose-model';
import { loadMarigroveSkills } from './skill-loader';
import { batchSetSkillMeta } from './skill-meta-store';

const logger = log.scope('skill:auto-classify');

/** Asks the default model for the category of each skill, and saves and returns the categories. */
export async function autoClassifySkills(vaultPath: string): Promise<Record<string, string>> {
  const skills = loadMarigroveSkills(vaultPath);
  if (skills.length === 0) return {};
  // Line breaks in a description become spaces, so that each skill stays on one line of the list.
  const lines = skills.map(({ name, description }) => `- ${name}: ${description.replace(/\s+/g, ' ')}`);
  const answer = await ask(writePrompt(lines));

  const found = Object.entries(readObject(answer));
  // Names must match exactly: for a skill "agent-browser" the key "Agent-Browser" is skipped with
  // a warning.
  const isKnown = (entry: [string, unknown]): entry is [string, string] =>
    typeof entry[1] === 'string' && skills.some(({ name }) => name === entry[0]);
  const unknown = found.filter((entry) => !isKnown(entry));
  for (const [id, category] of unknown) logger.warn('Skipping unknown key', id, category);
  const categories = Object.fromEntries(found.filter(isKnown));
  const count = Object.keys(categories).length;
  logger.info(`Matched ${count} of ${skills.length} skills, skipped ${unknown.length} keys`);
  // An answer without a single match is an error, while a partial match is saved as it is.
  if (count === 0) throw unusable('LLM 返回的 JSON 没有匹配到任何技能 ID', answer);

  batchClassify(categories);
  return categories;
}

export function batchClassify(categories: Record<string, string>): void {
  const updates = Object.entries(categories).map(([id, category]) => [id, { category }]);
  batchSetSkillMeta(Object.fromEntries(updates));
}

const writePrompt = (skillLines: string[]) => `你是一个技能分类专家，请把下面的每个技能归入最合适的类别。

可选类别: automation, writing, coding, analysis, research, creative, management, communication

技能列表:
${skillLines.join('\n')}

要求：
1. 只输出纯 JSON，不要使用 Markdown 代码块，也不要输出其他文字
2. 每个 key 必须是技能列表中短横线后面的完整 ID（例如 "agent-browser"），一字不差
3. 每个 value 必须是上面八个类别之一

示例格式:
{"exact-skill-id": "coding", "another-skill": "writing"}`;

async function ask(prompt: string): Promise<string> {
  const config = chooseChatModel();
  if (!config) throw errorOf(FAILURES.noModelToClassify);
  const trace = { name: 'skill.auto_classify', operation: 'skill_classification', input: { prompt } };
  try {
    return await askOnce({ config, prompt, temperature: 0.1, trace });
  } catch (error) {
    // Splits a message that begins with an HTTP status: "429 Too Many Requests: slow down" gives
    // "429" and "slow down", and the reason becomes "429: slow down". Without a colon the body is
    // empty. Errors that begin with no such number are passed on unchanged.
    const [, status, body = ''] = /^(\d{3})\b[^:]*:? ?([^]*)$/.exec(messageOf(error)) ?? [];
    if (!status) throw error;
    throw errorOf(
      FAILURES.classificationRefused,
      { reason: `${status}: ${startOf(body, 200)}` },
      { cause: error },
    );
  }
}

/**
 * Finding no object in the answer and failing to parse the one found are reported as different
 * problems.
 */
function readObject(answer: string): Record<string, unknown> {
  const json = findJson(answer, 'object');
  if (!json) throw unusable('LLM 响应无法解析为 JSON', answer);
  const record = parseRecord(json);
  if (!record) throw unusable('JSON 解析失败', answer);
  return record;
}

const unusable = (problem: string, answer: string) =>
  errorOf(FAILURES.unreadableClassification, { problem, answer: startOf(answer, 500) });
