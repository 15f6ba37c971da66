import { useMemo } from 'react';
import { create } from 'zustand';

import type { Deliverable } from '../../../../shared/types/deliverables';
import type { ChatMessage } from '../../../../shared/types/messages';
import type { VaultFileEvent } from '../../../../shared/types/notes';
import type { Language } from '../../../../shared/types/settings';
import { getLanguage, useLanguage } from '../../lib/language';
import {
  applyDeliverablePathOverrides,
  applyMessageDeliverablePathOverrides,
  extractDeliverablesFromMessages,
  extractMessageDeliverables,
  isOutputCall,
} from './deliverables';
import { getShownId, type OpenConversation, useShownConversation } from './open-conversations';
import { hasFilePreview, moveFilePreview, refreshChangedPreview } from './useFilePreviewState';

/** The deliverables of the conversation on screen; the list keeps its identity until one is added or moved. */
export function useDeliverables(): Deliverable[] {
  useLanguage(); // their texts follow it
  const deliverables = useShownConversation(selectDeliverables);
  const moved = useMovedFiles();
  return useMemo(() => applyDeliverablePathOverrides(deliverables, moved.to), [deliverables, moved]);
}

/** The deliverables of each turn, by the message id of the turn's last answer. */
export function useMessageDeliverables(): ReadonlyMap<string, Deliverable[]> {
  useLanguage();
  const byMessage = useShownConversation(selectMessageDeliverables);
  const moved = useMovedFiles();
  return useMemo(() => applyMessageDeliverablePathOverrides(byMessage, moved.to), [byMessage, moved]);
}

const selectDeliverables = whenOutputsChange(extractDeliverablesFromMessages);
const selectMessageDeliverables = whenOutputsChange(extractMessageDeliverables);

/**
 * A memoized selector: messages change with every chunk of an answer, deliverables only when a tool call ends or the
 * language changes.
 */
function whenOutputsChange<Result>(derive: (messages: ChatMessage[], conversationId: string) => Result) {
  let latest: { messages: ChatMessage[]; language: Language; result: Result } | undefined;
  return ({ messages }: OpenConversation): Result => {
    const known = latest?.messages ?? [];
    const language = getLanguage();
    const isSame =
      language === latest?.language &&
      known.length === messages.length &&
      messages.every((message, index) => message === known[index] || haveSameOutputs(message, known[index]));
    latest = {
      messages,
      language,
      result: latest && isSame ? latest.result : derive(messages, getShownId() ?? ''),
    };
    return latest.result;
  };
}

function haveSameOutputs(message: ChatMessage, other: ChatMessage | undefined): boolean {
  const outputs = message.parts.filter(isOutputCall);
  const others = other?.parts.filter(isOutputCall);
  return (
    message.id === other?.id &&
    outputs.length === others?.length &&
    outputs.every((output, index) => output === others[index])
  );
}

interface MovedFiles {
  /** The current path of each file, by every path that it had before. */
  to: Map<string, string>;
  /** The former paths of each file, by its current path. */
  from: Map<string, string[]>;
}

const noMoves = (): MovedFiles => ({ to: new Map(), from: new Map() });

/** The maps are changed in place, in a new object each time: a folder of thousands of files may be renamed. */
const useMovedFiles = create(noMoves);

/** The path of a note that may have been renamed since. Its deliverables and its open preview follow it from then on. */
export async function findPresentPath(path: string): Promise<string> {
  const moved = await window.internal.findMovedNote(path).catch(() => null);
  if (moved === null) return path;
  useMovedFiles.setState(
    (known) => recordMove(known, { type: 'move', itemType: 'file', path: moved, oldPath: path }),
    true,
  );
  moveFilePreview(path, moved);
  return moved;
}

/**
 * Updates the paths of deliverables and of open previews when their files are moved, and the text of the preview when
 * its file changes. The returned function unsubscribes.
 */
export function followFiles(): () => void {
  const unsubscribe = window.api.onVaultFileEvent((event) => {
    useMovedFiles.setState((moved) => recordMove(moved, event), true);
    if (event.type === 'move' && event.oldPath) moveFilePreview(event.oldPath, event.path);
    if (event.type !== 'delete') refreshChangedPreview(event.path);
    else if (hasFilePreview(event.path)) void findPresentPath(event.path); // a renamed note counts as deleted
  });
  return () => {
    unsubscribe();
    useMovedFiles.setState(noMoves(), true);
  };
}

function recordMove(moved: MovedFiles, { type, itemType, path, oldPath }: VaultFileEvent): MovedFiles {
  const target = path.replaceAll('\\', '/');
  const source = type === 'move' ? oldPath?.replaceAll('\\', '/') : undefined;
  if (itemType !== 'file' || (source === undefined && (type !== 'create' || !moved.to.has(target))))
    return moved;
  // A file that comes to a former path is another one than the file that was moved away from there.
  const follower = moved.to.get(target);
  if (follower !== undefined) {
    moved.to.delete(target);
    moved.from.set(follower, moved.from.get(follower)?.filter((old) => old !== target) ?? []);
  }
  if (source !== undefined) {
    const formerPaths = [...(moved.from.get(source) ?? []), source].filter((old) => old !== target);
    for (const old of formerPaths) moved.to.set(old, target);
    moved.from.delete(source);
    moved.from.set(target, formerPaths);
  }
  return { ...moved };
}
