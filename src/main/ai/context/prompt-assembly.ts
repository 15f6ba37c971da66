import { describePausedGoal } from '../../goal/paused-goal';
import { localDay, timeZone, weekdayOf } from '../../local-day';
import { NEWEST_COUNTS } from '../../memory/search/pinned-snapshot';
import type { MarigroveSessionManager } from '../../sessions/session-manager';
import { getBashYoloMode, getScheduleStore } from '../../settings/config-store';
import { nameOfSchedules } from '../../system-prompt/sections/environment';
import { describeTopFolders } from './top-folders';

/** Data for the context of one turn. */
export interface UserContextData {
  currentDate?: string;
  /** Like "Friday, 18:05 (Europe/Berlin)". */
  weekdayAndTime?: string;
  vaultPath?: string;
  /** Where commands run, only when that is not the vault. */
  shellFolder?: string;
  /** Commands run without being confirmed. */
  isYolo?: boolean;
  /** Only when it has another name than "Inbox". */
  inboxFolder?: string;
  sessionTitle?: string;
  /** The scheduled task that has begun the conversation, unless it is over. */
  scheduledTask?: string;
  /** As a block like the others. */
  pausedGoal?: string;
  activeProject?: { name: string; vaultPath: string; mocContent?: string; isGone?: boolean };
  referencedDocs?: { title: string; content: string }[];
  recalledMemories?: {
    content: string;
    category: string;
    score: number;
    entryId?: string;
    /** When the text was written, in epoch milliseconds. */
    writtenAt?: number;
    /** Set when `content` is only a part of the memory. */
    truncated?: boolean;
  }[];
  memorySummaries?: { category: string; summary: string }[];
}

/** The local date: in China, the date in UTC is that of yesterday until eight in the morning. */
export const getCurrentDateString = (): string => localDay();

/** What every question comes with, in a window, a chat app or a task. */
export function describeMoment(vaultPath: string, session?: MarigroveSessionManager): UserContextData {
  const currentDate = getCurrentDateString(); // first, because it follows a change of the time zone
  const now = new Date();
  const time = now.toLocaleTimeString('en', { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' });
  const shellFolder = session?.getShellFolder();
  const jobId = session?.getLastSessionMeta()?.scheduledJobId;
  const job = jobId && getScheduleStore().jobs.find(({ id, status }) => id === jobId && status === 'active');
  return {
    currentDate,
    weekdayAndTime: `${weekdayOf(now)}, ${time} (${timeZone()})`,
    vaultPath,
    shellFolder: shellFolder === vaultPath ? undefined : shellFolder,
    isYolo: getBashYoloMode(),
    sessionTitle: session?.getSessionName(),
    scheduledTask: job ? job.name : undefined,
    pausedGoal: session && describePausedGoal(session),
  };
}

/**
 * Builds the context that is put before the question and never stored; empty without any data. In the system prompt, its
 * changes would invalidate the prompt cache of the endpoint for the whole conversation.
 */
export function buildContextText(data: UserContextData): string {
  const blocks = [
    data.vaultPath && describeVault(data),
    data.currentDate && describeTime(data),
    data.sessionTitle && `# sessionInfo\nConversation title: ${data.sessionTitle}`,
    data.scheduledTask !== undefined && describeTask(data.scheduledTask),
    data.pausedGoal,
    data.isYolo && YOLO,
    data.activeProject && describeProject(data.activeProject),
    data.referencedDocs?.length && `# referencedDocs\n${headedTexts(data.referencedDocs.map(toHeaded))}`,
    data.recalledMemories?.length && describeMemories(data.recalledMemories, data.memorySummaries ?? []),
  ].filter((block) => typeof block === 'string' && block !== '');
  if (blocks.length === 0) return '';

  return [
    '<system-reminder>',
    "As you answer the user's questions, you can use the following context:",
    '',
    withoutReminderTags(blocks.join('\n\n')),
    '',
    'IMPORTANT: this context may or may not be relevant to your tasks.',
    'You should not respond to this context unless it is highly relevant to your task.',
    '</system-reminder>',
  ].join('\n');
}

const describeVault = ({ vaultPath = '', inboxFolder, shellFolder }: UserContextData): string =>
  [
    `# vaultContext\nVault path: ${vaultPath}`,
    describeTopFolders(vaultPath),
    inboxFolder && `Inbox folder: ${inboxFolder}`,
    shellFolder && `Your commands run in: ${shellFolder}`,
  ]
    .filter(Boolean)
    .join('\n');

const describeTime = ({ currentDate, weekdayAndTime }: UserContextData): string =>
  `# currentDate\nToday's date is ${currentDate}.${weekdayAndTime ? ` It is ${weekdayAndTime}.` : ''}`;

/** Otherwise the model promises to send no more of these, and tomorrow the next one comes. */
const describeTask = (name: string): string =>
  `# scheduledTask\nThe scheduled task "${name}" has begun this conversation. You cannot stop or change it: the user does so under "${nameOfSchedules()}".`;

/** The system prompt asks for consent before anything destructive, and does not know this switch. */
const YOLO =
  '# yoloMode\nYOLO mode is on: commands delete unasked. What the user has asked for needs no further consent. What goes beyond it does.';

/**
 * Escapes the tags against prompt injection: after a closing tag in a note, the rest of the note would pass for the
 * person's own text.
 */
const withoutReminderTags = (text: string) => text.replace(/<(?=\/?system-reminder>)/gi, '&lt;');

function describeProject({
  name,
  vaultPath,
  mocContent,
  isGone,
}: NonNullable<UserContextData['activeProject']>) {
  if (isGone) {
    return `# activeProject\nProject: ${name}\nIts folder is gone. If it has a new name, call \`set_project\` with that.`;
  }
  const place = `# activeProject\nProject: ${name}\nProject vault path: ${vaultPath}`;
  return mocContent ? `${place}\n\n## Project Index (MOC)\n${mocContent}` : place;
}

function describeMemories(
  memories: NonNullable<UserContextData['recalledMemories']>,
  summaries: NonNullable<UserContextData['memorySummaries']>,
): string {
  const lines = memories.map(({ entryId, score, category, writtenAt, content, truncated }) => {
    const id = entryId ? `[${entryId}] ` : '';
    const hint = truncated ? '（截断，可用 memory_drill 取全文）' : '';
    const day = writtenAt ? ` | ${localDay(new Date(writtenAt))}` : '';
    return `- ${id}(${score.toFixed(2)} | ${category}${day}) ${content}${hint}`;
  });
  const parts = [`## 相关记忆索引\n${lines.join('\n')}`];
  if (summaries.length > 0) {
    const texts = summaries.map(({ category, summary }) => ({ heading: category, text: summary }));
    parts.unshift(`## 相关记忆摘要\n${headedTexts(texts)}`);
  }
  const note =
    '[System note: 以下为按需召回的相关记忆索引，非新输入；需完整内容用 memory_drill 工具按 id 深挖]';
  return `# memoryContext\n${note}\n${NEWEST_COUNTS}\n${parts.join('\n\n')}`;
}

const toHeaded = ({ title, content }: { title: string; content: string }) => ({
  heading: title,
  text: content,
});

const headedTexts = (texts: { heading: string; text: string }[]) =>
  texts.map(({ heading, text }) => `## ${heading}\n${text}`).join('\n\n');
