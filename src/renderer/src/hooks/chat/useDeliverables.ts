import { useMemo } from 'react';
import { create } from 'zustand';

import type { Deliverable } from '../../../../shared/types/deliverables';
import type { ChatMessage } from '../../../../shared/types/messages';
import type { VaultFileEvent } from '../../../../shared/types/notes';
import {
  applyDeliverablePathOverrides,
  applyMessageDeliverablePathOverrides,
  extractDeliverablesFromMessages,
  extractMessageDeliverables,
  type FileMoves,
  isOutputCall,
} from './deliverables';
import { getShownId, type OpenConversation, useShownConversation } from './open-conversations';
import { moveFilePreview, refreshChangedPreview } from './useFilePreviewState';

/** The deliverables of the conversation on screen; the list keeps its identity until one is added or moved. */
export function useDeliverables(): Deliverable[] {
  const deliverables = useShownConversation(selectDeliverables);
  const moves = useFileMoves();
  return useMemo(() => applyDeliverablePathOverrides(deliverables, moves), [deliverables, moves]);
}

/** The deliverables of each turn, by the message id of the turn's last answer. */
export function useMessageDeliverables(): ReadonlyMap<string, Deliverable[]> {
  const byMessage = useShownConversation(selectMessageDeliverables);
  const moves = useFileMoves();
  return useMemo(() => applyMessageDeliverablePathOverrides(byMessage, moves), [byMessage, moves]);
}

const selectDeliverables = whenOutputsChange(extractDeliverablesFromMessages);
const selectMessageDeliverables = whenOutputsChange(extractMessageDeliverables);

/** A memoized selector: messages change with every chunk of an answer, deliverables only when a tool call ends. */
function whenOutputsChange<Result>(derive: (messages: ChatMessage[], conversationId: string) => Result) {
  let latest: { messages: ChatMessage[]; result: Result } | undefined;
  return ({ messages }: OpenConversation): Result => {
    const known = latest?.messages ?? [];
    const isSame =
      known.length === messages.length &&
      messages.every((message, index) => message === known[index] || haveSameOutputs(message, known[index]));
    latest = { messages, result: latest && isSame ? latest.result : derive(messages, getShownId() ?? '') };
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

const NO_MOVES: FileMoves = new Map();
const useFileMoves = create<FileMoves>(() => NO_MOVES);

/**
 * Updates the paths of deliverables and of open previews when their files are moved, and the text of the preview when
 * its file changes. The returned function unsubscribes.
 */
export function followFiles(): () => void {
  const unsubscribe = window.api.onVaultFileEvent((event) => {
    useFileMoves.setState((moves) => recordMove(moves, event), true);
    if (event.type === 'move' && event.oldPath) moveFilePreview(event.oldPath, event.path);
    if (event.type !== 'delete') refreshChangedPreview(event.path);
  });
  return () => {
    unsubscribe();
    useFileMoves.setState(NO_MOVES, true);
  };
}

/** Maps every former path of a file to its current path. */
function recordMove(moves: FileMoves, { type, itemType, path, oldPath }: VaultFileEvent): FileMoves {
  if (itemType !== 'file') return moves;
  const target = path.replaceAll('\\', '/');
  const from = type === 'move' ? oldPath?.replaceAll('\\', '/') : undefined;
  // A new file at a former path replaces the file that was moved away from there.
  if (from === undefined) return type === 'create' && moves.has(target) ? without(moves, target) : moves;
  const followed = [...moves].map(([old, latest]) => [old, latest === from ? target : latest] as const);
  return without(new Map([...followed, [from, target]]), target);
}

const without = (moves: FileMoves, path: string): FileMoves =>
  new Map([...moves].filter(([old]) => old !== path));
