/*
 * Gives an agent two ways into long-term memory: storing one statement, and fetching the whole
 * text of one entry by its id. Both work inside withMemoryStore, whose callback gets null when the
 * store is not open, and both then answer with the same error. Saving also tells the rest of the
 * app about the new memory and the active user, while drilling only reads an entry.
 */
import { join } from 'node:path';

import { Type } from 'typebox';

import { DEFAULT_MEMORY_SYSTEM_CONFIG } from '../../shared/default-settings';
import { FAILURES } from '../../shared/failures';
import { notifyMemoryAdded, notifyUserActive } from '../memory/consolidation/dream-service';
import { upsertMemoryEntry } from '../memory/memories';
import { getActiveEmbeddingModelId, getMemorySystemConfig } from '../memory/memory-settings';
import { withMemoryStore } from '../memory/memory-system';
import { getMemoryEntry } from '../memory/store/memory-db';
import { buildSaveMemoryEntry } from '../memory/store/save-memory-entry';
import { getVaultPath } from '../vault/current-vault';
import { rememberRead } from '../vault/files/seen-files';
import { defineTool, textEnum } from './define-tool';

/**
 * Shared by both tools, so that a store which is switched off or not open gives the agent the same
 * answer either way.
 */
const NOT_INITIALIZED = { error: FAILURES.memoryNotReady.text };

const SAVE_DESCRIPTION = `Store a lasting fact, preference or decision about the user or the project in long-term memory.

Use it when the user tells something that should outlive this conversation:
- The user's corrections of your style, tone or way of working (most important)
- The user's preferences, way of working, persona and expectations of you
- Project background: technical choices, deployment details, key constraints

Do NOT use it for:
- Short-lived task details and one-off questions
- What can be read from code, files or version history
- Failures of the local environment, such as missing programs or broken configuration: the user can repair them
- Negative claims about tools (e.g. "the browser tool is broken"): they turn into refusals that you later impose on yourself
- Passwords, API keys and other secrets: memories are readable notes in the vault

"content" must be a statement that stands on its own, e.g. "用户偏好深色主题" or "项目 X 部署在 10.0.0.5".

Each memory is a note with an "id" in the folder "${DEFAULT_MEMORY_SYSTEM_CONFIG.memoryDirName}". To forget it, delete the note or empty it; to correct it, rewrite its text there.`;

const DRILL_DESCRIPTION = `Get the complete text of one recalled memory by its entry id: the second step after the index.

The memory section of the turn context only holds a shortened index, cut to a token budget. When one of those memories matters much and you need its whole text, pass the entry id exactly as the index shows it: for the line "- [agent-1a2b3c] (0.82 | project) …" that is agent-1a2b3c.`;

export const saveMemoryTool = defineTool({
  name: 'save_memory',
  label: '记住',
  description: SAVE_DESCRIPTION,
  parameters: Type.Object({
    content: Type.String({ description: '自包含的记忆陈述句（第三人称、可独立理解）' }),
    category: Type.Optional(
      textEnum(
        ['preference', 'project', 'todo', 'general', 'daily', 'news', 'books', 'fleeting'],
        '记忆分类，默认 general；偏好用 preference，项目背景用 project',
      ),
    ),
  }),
  isAside: true,
  failsCall: true, // a memory that could not be stored must not look like an answer
  // The checks run before anything is built or stored: a text of blanks alone is refused first,
  // then a memory system that is off. Category may be undefined here, as the schema makes it
  // optional.
  async run({ content, category }) {
    if (!content.trim()) return { error: FAILURES.emptyMemory.text };
    if (!getMemorySystemConfig().enabled) return NOT_INITIALIZED; // switched off during the run
    const given = buildSaveMemoryEntry(content, category, Date.now());
    const model = getActiveEmbeddingModelId(getMemorySystemConfig());
    // With a null store the callback returns null without writing, which the next line turns into
    // the error.
    const result = await withMemoryStore((db) => db && upsertMemoryEntry(db, given, model));
    if (!result) return NOT_INITIALIZED;
    const { entry, embedded, dedup } = result;
    // With "skip" the answer has saved set to false, but still carries the id of an entry, so the
    // agent can name the memory concerned.
    const isSaved = dedup !== 'skip';
    if (isSaved) {
      notifyMemoryAdded();
      // Counts the note as read by the agent, which the description invites to rewrite or delete
      // it. The path in the entry is relative to the vault, so it is joined to the vault path
      // first; an entry without a note has nothing to remember.
      if (entry.note_path) await rememberRead(join(getVaultPath(), entry.note_path));
    }
    // Runs for a skipped memory as well, unlike the notice above, but not after one of the early
    // returns.
    notifyUserActive();
    const answer = { saved: isSaved, id: entry.id, dedup, embedded };
    // An entry can be switched off and still be the result of the save. The reason is added so
    // that the agent does not count on this memory.
    return entry.enabled ? answer : { ...answer, reason: 'The user has switched this memory off' };
  },
});

export const memoryDrillTool = defineTool({
  name: 'memory_drill',
  label: '深挖记忆',
  description: DRILL_DESCRIPTION,
  parameters: Type.Object({
    entry_id: Type.String({ description: 'Memory entryId from the memoryContext index' }),
  }),
  isHarmless: () => true,
  async run({ entry_id }) {
    const id = entry_id.trim();
    if (!id) return { error: 'entry_id is required' };
    // The callback hands out two facts, because the entry is empty both when the store is closed
    // and when the id is unknown. Only isOpen tells these apart, so it has to be checked first.
    const { isOpen, entry } = await withMemoryStore((db) => ({
      isOpen: db !== null,
      entry: db && getMemoryEntry(db, id),
    }));
    if (!isOpen) return NOT_INITIALIZED;
    // The trimmed id goes back with the error, so the agent can compare it with the one in its
    // index.
    if (!entry) return { error: FAILURES.noMemory.text, entry_id: id };
    return {
      entry_id: id,
      category: entry.category,
      content: entry.content,
      summary: entry.summary,
      source: entry.source,
      state: entry.state,
      score: entry.score,
      recall_count: entry.recall_count,
      created_at: entry.created_at,
      updated_at: entry.updated_at,
      last_recalled_at: entry.last_recalled_at,
    };
  },
});
