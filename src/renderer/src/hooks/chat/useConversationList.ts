import { create } from 'zustand';

import { DEFAULT_AUTO_ARCHIVE_DAYS } from '../../../../shared/default-settings';
import { startAgeing, type Stopwatch } from '../../../../shared/stopwatch';
import type { ConversationFolder, ConversationSummary } from '../../../../shared/types/conversations';
import { numberOr } from '../../../../shared/values';
import { getLanguage } from '../../lib/language';
import { offerUndo } from '../../lib/offer-undo';
import { changeConversation, closeConversation, getConversation, getShownId } from './open-conversations';
import { forgetFolder, newConversation, reloadConversation } from './switch-conversation';

const DELETED = { en: 'Folder deleted', zh: '文件夹已删除' };

interface ConversationList {
  /** True once the service has answered, or refused. */
  isLoaded: boolean;
  /** The newest first. */
  conversations: ConversationSummary[];
  folders: ConversationFolder[];
  /** Rows of conversations whose first answer is still streaming: the service has no complete row of them yet. */
  optimistic: ReadonlyMap<string, ConversationSummary>;
}

export const useConversationList = create<ConversationList>(() => ({
  isLoaded: false,
  conversations: [],
  folders: [],
  optimistic: new Map(),
}));

/** Merges the optimistic rows into those of the service, and adds those that the service does not have yet. */
export function mergeConversationSummaries(
  loaded: ConversationSummary[],
  optimistic: ReadonlyMap<string, ConversationSummary>,
): ConversationSummary[] {
  const known = new Set(loaded.map(({ id }) => id));
  return sortByDate([
    ...loaded.map((row) => ({ ...row, ...optimistic.get(row.id) })),
    ...[...optimistic.values()].filter(({ id }) => !known.has(id)),
  ]);
}

const sortByDate = (rows: ConversationSummary[]): ConversationSummary[] =>
  rows.toSorted((a, b) => b.updatedAt - a.updatedAt);

let latestLoad = Promise.resolve();
/** A row has changed since the latest load began, so its answer may be stale. */
let isOutdated = false;

/** Resolves with the newest load, even if that began later: older answers are dropped. A failure changes nothing. */
export function loadConversations(): Promise<void> {
  isOutdated = false;
  const load: Promise<void> = window.api.conversationList().then(
    (loaded) => {
      if (load !== latestLoad) return latestLoad;
      if (isOutdated) return loadConversations();
      useConversationList.setState(({ optimistic }) => ({
        conversations: mergeConversationSummaries(loaded, optimistic),
        isLoaded: true,
      }));
    },
    () => useConversationList.setState({ isLoaded: true }),
  );
  return (latestLoad = load);
}

const AWAY_MS = 60_000;

/** Loads the list again when the person returns to the window: another computer may have written in a synced vault. */
export function reloadOnReturn(): () => void {
  let away: Stopwatch | undefined;
  const leave = () => (away = startAgeing());
  const enter = () => {
    if (away && away() > AWAY_MS) void reloadInOrder();
    away = undefined;
  };
  window.addEventListener('blur', leave);
  window.addEventListener('focus', enter);
  return () => {
    window.removeEventListener('blur', leave);
    window.removeEventListener('focus', enter);
  };
}

/** The order of the pinned conversations stays, because nobody has done anything. */
async function reloadInOrder(): Promise<void> {
  const { conversations: before } = useConversationList.getState();
  const orders = new Map(before.map(({ id, pinnedOrder }) => [id, pinnedOrder]));
  const shownId = getShownId() ?? '';
  const known = getRow(shownId)?.messageCount;
  await loadConversations();
  const isAnswered = getConversation(shownId)?.pendingRuns.length === 0;
  if (isAnswered && getRow(shownId)?.messageCount !== known) void reloadConversation(shownId);
  useConversationList.setState(({ conversations }) => ({
    conversations: conversations.map((row) =>
      row.isPinned ? { ...row, pinnedOrder: row.pinnedOrder ?? orders.get(row.id) } : row,
    ),
  }));
  await loadFolders();
}

export async function loadFolders(): Promise<void> {
  const folders = await window.api.folderList().catch(() => null);
  if (folders) useConversationList.setState({ folders });
}

/** Archives conversations that were not used for the number of days in the settings. */
export async function runAutoArchive(): Promise<void> {
  const days = numberOr(await window.api.getConfig('autoArchiveDays'), DEFAULT_AUTO_ARCHIVE_DAYS);
  if (days <= 0) return;
  const { archived } = await window.api.conversationAutoArchive(days);
  if (archived > 0) await loadConversations();
}

export const getRow = (id: string): ConversationSummary | undefined =>
  useConversationList.getState().conversations.find((row) => row.id === id);

export function addOptimisticConversation(summary: ConversationSummary): void {
  useConversationList.setState(({ conversations, optimistic }) => ({
    conversations: [summary, ...conversations.filter(({ id }) => id !== summary.id)],
    optimistic: new Map(optimistic).set(summary.id, summary),
  }));
}

/** The next load shows the service's own row. */
export function clearOptimisticConversation(id: string): void {
  useConversationList.setState(({ optimistic }) => ({
    optimistic: new Map([...optimistic].filter(([other]) => other !== id)),
  }));
}

/** Changes the optimistic rows as well: they would hide the change at the next load. */
function changeRows(ids: string[], change: (row: ConversationSummary) => Partial<ConversationSummary>): void {
  isOutdated = true;
  const changed = (row: ConversationSummary) => (ids.includes(row.id) ? { ...row, ...change(row) } : row);
  useConversationList.setState(({ conversations, optimistic }) => ({
    conversations: conversations.map(changed),
    optimistic: new Map([...optimistic].map(([id, row]) => [id, changed(row)])),
  }));
}

/** Optimistic update: lists a conversation first, as the service does once it has stored the new message. */
export function listFirst(id: string): void {
  changeRows([id], () => ({ updatedAt: Date.now() }));
  useConversationList.setState(({ conversations }) => ({ conversations: sortByDate(conversations) }));
}

/** Shows a title in the list and in the open conversation. */
export function showTitle(id: string, title: string): void {
  changeConversation(id, { title });
  changeRows([id], () => ({ title }));
}

export async function renameConversation(id: string, title: string): Promise<void> {
  await window.api.conversationRename(id, title);
  showTitle(id, title);
  changeRows([id], () => ({ hasCustomTitle: true }));
  await loadConversations();
}

export const deleteConversation = (id: string): Promise<void> => batchDelete([id]);

export async function batchDelete(ids: string[]): Promise<void> {
  for (const id of ids) {
    await window.api.conversationDelete(id);
    window.api.petChatClear(`chat:${id}`).catch(() => {}); // the desktop pet must not go on showing its text
    clearOptimisticConversation(id);
    leave(id);
    closeConversation(id); // also while it is being answered: the service has stopped its run
  }
  await loadConversations();
}

export async function batchArchive(ids: string[]): Promise<void> {
  for (const id of ids) await window.api.conversationArchive(id);
  changeRows(ids, () => ({ isArchived: true }));
  ids.forEach(leave);
}

function leave(id: string): void {
  if (id === getShownId()) newConversation();
}

export async function pinConversation(id: string): Promise<void> {
  await window.api.conversationPin(id);
  const orders = useConversationList
    .getState()
    .conversations.map(({ isPinned, pinnedOrder }) => (isPinned && pinnedOrder) || 0);
  changeRows([id], () => ({ isPinned: true, pinnedOrder: Math.max(0, ...orders) + 1 }));
}

export async function unpinConversation(id: string): Promise<void> {
  await window.api.conversationUnpin(id);
  changeRows([id], () => ({ isPinned: false, pinnedOrder: undefined }));
}

export async function reorderPinnedConversations(orderedIds: string[]): Promise<void> {
  await window.api.conversationReorder(orderedIds, 'pinned');
  changeRows(orderedIds, ({ id }) => ({ pinnedOrder: orderedIds.indexOf(id) + 1 }));
}

export const moveToFolder = (id: string, folderId: string | null): Promise<void> =>
  batchMoveToFolder([id], folderId);

export async function batchMoveToFolder(ids: string[], folderId: string | null): Promise<void> {
  for (const id of ids) await window.api.conversationMoveToFolder(id, folderId);
  changeRows(ids, () => ({ folderId }));
}

export async function moveToProject(id: string, projectId: string | null): Promise<void> {
  await window.api.projectSet(id, projectId);
  changeRows([id], () => ({ projectId }));
}

export async function batchAddTags(ids: string[], tags: string[]): Promise<void> {
  for (const id of ids) {
    for (const tag of tags) await window.api.conversationAddTag(id, tag);
  }
  changeRows(ids, (row) => ({ tags: [...new Set([...(row.tags ?? []), ...tags])] }));
}

export async function removeTag(id: string, tag: string): Promise<void> {
  await window.api.conversationRemoveTag(id, tag);
  changeRows([id], (row) => ({ tags: row.tags?.filter((other) => other !== tag) }));
}

export async function unarchiveConversation(id: string): Promise<void> {
  changeRows([id], () => ({ isArchived: false }));
  await window.api.conversationUnarchive(id);
  await loadConversations();
}

export async function createFolder(name: string): Promise<void> {
  await window.api.folderCreate(name);
  await loadFolders();
}

export async function renameFolder(id: string, name: string): Promise<void> {
  await window.api.folderRename(id, name);
  await loadFolders();
}

const listFiled = (id: string): string[] =>
  useConversationList.getState().conversations.flatMap((row) => (row.folderId === id ? row.id : []));

export async function deleteFolder(id: string): Promise<void> {
  const { folders } = useConversationList.getState();
  const filed = listFiled(id); // a load during the deletion finds fewer of them
  await window.api.folderDelete(id);
  forgetFolder(id);
  changeRows(listFiled(id), () => ({ folderId: null }));
  await loadFolders();
  await loadConversations();
  const deleted = folders.find((folder) => folder.id === id);
  if (deleted) offerUndo(DELETED[getLanguage()], deleted.name, () => restoreFolder(deleted, folders, filed));
}

/** Makes a new one in the place of the deleted one. Conversations that are in another folder by now stay there. */
async function restoreFolder(deleted: ConversationFolder, folders: ConversationFolder[], filed: string[]) {
  const { id } = await window.api.folderCreate(deleted.name);
  const inOrder = folders.toSorted((a, b) => a.sortOrder - b.sortOrder);
  await window.api.folderReorder(inOrder.map((folder) => (folder === deleted ? id : folder.id)));
  await loadFolders();
  await batchMoveToFolder(
    filed.filter((row) => getRow(row)?.folderId === null),
    id,
  );
}
