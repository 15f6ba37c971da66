/*
 * Gathers what the model should know for a single turn and has `buildContextText` render it as one
 * block. Attached notes come first, then the index of the project, then the memories recalled for
 * the question. Notes and index that are shown whole also leave a digest in the session, which
 * counts them as seen. Texts about the incubation and about images for a model without vision are
 * appended after the closing tag. Memories and image descriptions are extras: when fetching them
 * fails, the turn goes on with less.
 */
import { join } from 'node:path';

import type { ImageRef } from '../../../shared/types/messages';
import { isRecord, tryTo } from '../../../shared/values';
import { waitAtMost } from '../../../shared/wait-at-most';
import { getInboxFolder } from '../../capture/capture-url';
import { log } from '../../logging/logger';
import {
  getActiveEmbeddingModelId,
  getHybridFuseOpts,
  getMemorySystemConfig,
} from '../../memory/memory-settings';
import { withMemoryStore } from '../../memory/memory-system';
import { buildProgressiveRecall, hybridSearch } from '../../memory/search/recall';
import type { MemoryDb } from '../../memory/store/memory-db';
import { DEFAULT_CONTEXT_WINDOW } from '../../model/token-estimation';
import { projectService } from '../../projects/project-service';
import type { MarigroveSessionManager } from '../../sessions/session-manager';
import { getConfig } from '../../settings/config-store';
import { inWindowLanguage } from '../../settings/window-language';
import { buildIncubationContext } from '../../skills/incubation-service';
import { digestOf } from '../../vault/files/seen-files';
import { describeTitle } from './describe-title';
import { describeImages } from './images';
import { buildContextText, describeMoment, type UserContextData } from './prompt-assembly';
import { readReferencedDocs, startWithin } from './referenced-docs';

/** Share of the context window for the attached notes, and for the index of the project. */
const NOTES_SHARE = 1 / 4;

/** A question is asked without memories rather than late. */
const RECALL_TIMEOUT_MS = 3000;

/**
 * Only the vault path is required, and it may be empty; whatever else is absent merely leaves out
 * its part of the context.
 */
export interface Turn {
  /** Empty without a vault. */
  vaultPath: string;
  session?: MarigroveSessionManager;
  /** The memories in it are not told once more. */
  systemPrompt?: string;
  /** Paths relative to the vault; files outside it have an absolute path. */
  docRefs?: readonly string[];
  projectId?: string | null;
  /** The question, for which memories are recalled; without it there are none. */
  userText?: string;
  imageRefs?: ImageRef[];
  /**
   * Absent counts as no, so attached images are then described in words.
   */
  supportsVision?: boolean;
  /** Of the model. Attached notes and the index of the project take up a part of it at most. */
  contextWindow?: number;
  /**
   * Ends the wait for memories and is handed on to the image descriptions; reading the notes does
   * not heed it.
   */
  signal?: AbortSignal;
}

/** Builds the context that applies to one turn only. It is put before the question and never stored. */
export async function buildPerTurnContext(turn: Turn): Promise<string> {
  const { vaultPath, session, docRefs = [], projectId, userText, imageRefs = [], supportsVision } = turn;
  // A window of 0 also falls back to the default. The result applies twice, once to all notes
  // together and once to the index: with 32,000 tokens, each gets up to 8,000.
  const maxTokens = (turn.contextWindow || DEFAULT_CONTEXT_WINDOW) * NOTES_SHARE;
  const referencedDocs = vaultPath ? await readReferencedDocs(vaultPath, docRefs, maxTokens) : [];
  for (const { whole } of referencedDocs) {
    // A note that was cut gets no digest, because the model has not seen the rest of it.
    if (whole) session?.setSeenDigest(whole.path, digestOf(whole.text), 'attached');
  }
  const activeProject = vaultPath && projectId ? readProject(turn, projectId, maxTokens) : undefined;
  const inbox = tryTo(() => getInboxFolder(vaultPath));
  // The order matters: `describeMoment` also returns a `sessionTitle`, the bare name of the
  // session, and the one from `describeTitle` has to come later to replace it.
  let context = buildContextText({
    ...describeMoment(vaultPath, session),
    sessionTitle: session && describeTitle(session),
    inboxFolder: inbox === 'Inbox' ? undefined : inbox,
    referencedDocs,
    activeProject,
    ...(userText && (await recallMemories(userText, turn))),
  });
  const incubation = vaultPath && buildIncubationContext(vaultPath, projectId ?? undefined);
  if (incubation) context += `\n\n${incubation}`;
  if (imageRefs.length > 0 && !supportsVision) {
    context += `\n\n${await describeForModelWithoutVision(imageRefs, turn.signal)}`;
  }
  return context;
}

function readProject(
  { vaultPath, session }: Turn,
  name: string,
  maxTokens: number,
): UserContextData['activeProject'] {
  const folder = projectService.resolveProjectPath(vaultPath, name);
  if (!projectService.projectExists(vaultPath, name)) return { name, vaultPath: folder, isGone: true };
  const index = projectService.readProjectMoc(vaultPath, name);
  const mocContent = index && startWithin(index, maxTokens);
  // `startWithin` returns the text unchanged when it fits, so equality means that the index is
  // shown whole. An empty index is neither shown nor recorded.
  if (index && mocContent === index) {
    session?.setSeenDigest(join(folder, 'MOC.md'), digestOf(index), 'attached');
  }
  return { name, vaultPath: folder, mocContent };
}

/**
 * Resolves to an empty object when memories are switched off, late, stopped or failing, so that
 * the caller can spread the result without a check.
 */
async function recallMemories(
  question: string,
  { systemPrompt = '', signal }: Turn,
): Promise<Pick<UserContextData, 'recalledMemories' | 'memorySummaries'>> {
  const settings = getMemorySystemConfig();
  if (!settings.enabled) return {};
  const limitMs = RECALL_TIMEOUT_MS;
  // Ends the search itself, while `waitAtMost` below ends the waiting, after the same time or as
  // soon as the turn is stopped.
  const timeout = AbortSignal.timeout(limitMs);
  const search = async (db: MemoryDb | null) => {
    if (!db) throw new Error('The memory store is closed');
    // Memories stand in the system prompt as lines that begin with "- ". The whole line is kept,
    // dash included, and both the search and the recall get the set.
    const told = new Set(systemPrompt.split('\n').filter((line) => line.startsWith('- ')));
    const options = { ...getHybridFuseOpts(settings), told };
    const hits = await hybridSearch(db, question, getActiveEmbeddingModelId(settings), options, timeout);
    return buildProgressiveRecall(db, hits, settings.injectionTokenBudget, told);
  };
  try {
    const { memories, summaries } = await waitAtMost(
      { limitMs, signal },
      withMemoryStore(search),
      'The search for memories',
    );
    // The store calls the field `text`, the context calls it `content`.
    return {
      recalledMemories: memories.map(({ text, ...memory }) => ({ ...memory, content: text })),
      memorySummaries: summaries,
    };
  } catch (error) {
    log.scope('ai-agent').debug('memory recall failed (degraded)', error);
    return {};
  }
}

/**
 * Returns a text in every case: the descriptions, a hint that no model for them is chosen, or a
 * note that describing failed.
 */
async function describeForModelWithoutVision(images: ImageRef[], signal?: AbortSignal): Promise<string> {
  const logger = log.scope('ai-service');
  // Splits at both separators, so `C:\b\dog.jpg` becomes `dog.jpg` on any platform.
  const names = images.map(({ path }) => path.split(/[/\\]/).at(-1)).join(', ');
  const setting = getConfig('imageDescribeModel');
  if (!isRecord(setting) || typeof setting.providerId !== 'string' || typeof setting.modelId !== 'string') {
    // The switch is named in the language of the window, so that the user finds it under that
    // name.
    const name = inWindowLanguage({ en: 'Supports Vision / Image Input', zh: '支持视觉 / 图片输入' });
    return `[系统提示：用户附带了图片 (${names})，但当前模型不支持图片理解。请用户换用支持图片的模型，或在模型设置中打开「${name}」。]`;
  }
  try {
    const { providerId, modelId } = setting;
    const descriptions = await describeImages(images, { providerId, modelId }, signal);
    logger.info(`Image descriptions generated: ${descriptions.length} images`);
    const texts = descriptions.map(({ fileName, description }) => `### 图片: ${fileName}\n${description}`);
    return `# 用户附带的图片（文字描述）\n${texts.join('\n\n')}`;
  } catch (error) {
    logger.warn('Image description failed, using placeholder:', error);
    return `[系统提示：用户附带了图片 (${names})，图片描述生成失败。建议切换到视觉模型。]`;
  }
}
