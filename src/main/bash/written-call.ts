import type { AgentTool } from '../../platform/agent';
import { findTool } from '../../shared/built-in-tools';
import { textOr } from '../../shared/values';
import { pathInVault } from '../vault/current-vault';
import { resolveToolPath } from '../vault/files/path-validator';
import { onlyReads } from './only-reads';

/** Why a call that a model has written as text needs consent. */
export const WRITTEN_CALL = {
  en: 'The model wrote this call as text, and may have taken it from something that it has read. Allow it only if it is what you want.',
  zh: '模型以文本形式写出了此调用，内容可能来自它读过的文字。只有在这符合你的意愿时才允许。',
};

/** They work on by themselves, or tell later conversations what to do, as do the notes of memories and projects. */
const LEADS_ON = new Set([
  'save_memory',
  'spawn_subagent',
  'create_goal',
  'create_skill',
  'update_skill',
  'delete_skill',
]);

export interface AskingConversation {
  id?: string;
  /** Whether it has had a picture, on which any text may stand. */
  hasPicture: () => boolean;
  /** Where the notes of the memories lie, relative to the vault. */
  memoryFolder: string;
}

/**
 * Whether a call may do more than to read and to change notes, of which there are backups: a model may have made it of a text that
 * somebody else wrote, by translating or correcting it. Nobody knows what the tools of other programs do, nor what stands on a
 * picture: after one, every call that does more than read counts.
 */
export async function mayDoHarm(
  { name, onlyReads: isReader }: AgentTool,
  args: Record<string, unknown>,
  { hasPicture, memoryFolder }: AskingConversation,
): Promise<boolean> {
  if (isReader) return false;
  if (name === 'bash') return !onlyReads(textOr(args.command, ''));
  if (hasPicture()) return true;
  if (name !== 'write_file' && name !== 'edit_file')
    return LEADS_ON.has(name) || findTool(name) === undefined;
  const { fullPath } = await resolveToolPath(textOr(args.path, ''));
  const path = pathInVault(fullPath);
  const isForLater =
    path.toLowerCase().startsWith(`${memoryFolder.toLowerCase()}/`) || /(?:^|\/)MOC\.md$/i.test(path);
  return fullPath !== '' && (isForLater || /^(?:\.|[a-z]:|\/)|\/\./i.test(path));
}

/** Short values stand first, and the lines of long ones are indented, so that no text can pass for another argument. */
export function describeCall(name: string, args: Record<string, unknown>): string {
  const lines = Object.entries(args).map(
    ([key, value]) => `${key}: ${textOr(value, JSON.stringify(value)).replaceAll('\n', '\n    ')}`,
  );
  return [name, ...lines.toSorted((a, b) => a.length - b.length)].join('\n');
}
