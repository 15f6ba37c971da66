/*
 * Asks a chat model once for a title, a summary and tags that describe the text of a page. The
 * prompt carries the start of the text and tags already in use; the answer is searched for a JSON
 * object, whose fields are then checked one by one. With no model, a failed request or an answer
 * without a usable object, the caller gets a description made from the page itself instead of an
 * error.
 */
import { startOf } from '../../shared/cut-text';
import { findJson } from '../../shared/json-in-answer';
import type { ModelConfig } from '../../shared/types/settings';
import { isRecord, textOr } from '../../shared/values';
import { log } from '../logging/logger';
import { askOnce } from '../model/ask-once';
import { chooseChatModel } from '../model/choose-model';
import { askForWindowLanguage } from '../settings/window-language';
import { getIndexer } from '../vault/open-index';

export interface Description {
  title: string;
  summary: string;
  tags: string[];
}

const MODEL_TEXT_LENGTH = 2000;
const SUMMARY_LENGTH = 100;
const TIMEOUT_MS = 60_000;
const NAMED_TAGS = 100;

const logger = log.scope('capture');

/** Asks the default model for title, summary and tags. Falls back to the page's title and the start of its text. */
export async function extractMetadataWithAI(
  text: string,
  existingTitle: string,
  signal?: AbortSignal,
): Promise<Description> {
  const fallback = {
    title: existingTitle || 'Untitled',
    summary: startOf(text, SUMMARY_LENGTH).trim(),
    tags: [],
  };
  const model = chooseChatModel();
  if (!model) return fallback;
  try {
    return readDescription(await askModel(model, text, existingTitle, signal), fallback);
  } catch (error) {
    logger.warn('Describing a page failed:', error);
    return fallback;
  }
}

function askModel(
  config: ModelConfig,
  text: string,
  existingTitle: string,
  signal?: AbortSignal,
): Promise<string> {
  // Without an open indexer the list is empty, and the spread below then adds no line about known
  // tags to the prompt.
  const tags = getIndexer()?.getMostUsedTags(NAMED_TAGS) ?? [];
  return askOnce({
    config,
    prompt: [
      existingTitle
        ? `从以下网页内容中提取摘要和标签。原标题为「${existingTitle}」，你可以优化标题。`
        : '从以下内容中提取标题、摘要和标签。',
      askForWindowLanguage(
        '请用 JSON 格式回复：{"title": "...", "summary": "100字以内摘要", "tags": ["标签1", "标签2", ...]}',
        'Write the title, the summary and the tags in English.',
      ),
      ...(tags.length > 0 ? [`知识库已有的标签，合适时优先使用：${tags.join(', ')}`] : []),
      '',
      startOf(text, MODEL_TEXT_LENGTH),
    ].join('\n'),
    trace: {
      name: 'capture.extract_metadata',
      operation: 'capture_metadata',
      input: { textLength: text.length, existingTitle },
    },
    signal,
    timeoutMs: TIMEOUT_MS, // somebody is waiting for the note
  });
}

function readDescription(answer: string, fallback: Description): Description {
  const json = findJson(answer, 'object');
  if (!json) return fallback;
  // What was found may still not parse; the error thrown here is caught in extractMetadataWithAI,
  // which returns the fallback.
  const described: unknown = JSON.parse(json);
  if (!isRecord(described)) return fallback;
  const { title, summary, tags } = described;
  // A blank title gives way to the fallback. A tag that is no string is kept as its JSON, so 7
  // becomes "7", and anything but an array gives no tags.
  return {
    title: textOr(title, '').trim() || fallback.title,
    summary: textOr(summary, ''),
    tags: Array.isArray(tags)
      ? tags.map((tag: unknown) => (typeof tag === 'string' ? tag : JSON.stringify(tag)))
      : [],
  };
}
