/*
 * Turns the finished tool calls of a conversation into the list of things they made: files,
 * canvases, speech, images and declared deliverables. Each call is first read into an output by
 * the reader for its tool, and the extraction then merges outputs with the same source, drops
 * repeated declarations and lets a podcast replace its spoken parts. The same extraction serves a
 * whole conversation or one turn at a time. Because the paths come from old messages, files that
 * were moved since are corrected in a separate step afterwards.
 */
import type { Deliverable } from '../../../../shared/types/deliverables';
import type { ChatMessage, MessagePart, ToolCallPart } from '../../../../shared/types/messages';
import { isRecord, textOr } from '../../../../shared/values';
import { getLanguage } from '../../lib/language';
import { plural } from '../../lib/plural';
import { parseRecord, shownText } from '../../lib/read-result';

const TEXT = {
  en: {
    untitled: 'Untitled',
    canvas: 'Canvas',
    changes: (count: number) => plural(count, 'change'),
    characters: (count: string) => plural(count, 'character'),
  },
  zh: {
    untitled: '未命名',
    canvas: '画布',
    changes: (count: number) => `${count} 处修改`,
    characters: (count: string) => `${count} 字`,
  },
};

/** Deliverables are stored nowhere: they are extracted from the finished tool calls of a conversation's messages. */

/** The types of deliverables by file extension. A file with another extension is no deliverable. */
export const EXT_DELIVERABLE_MAP: ReadonlyMap<string, Deliverable['type']> = new Map<
  string,
  Deliverable['type']
>([
  ['.md', 'document'],
  ['.txt', 'document'],
  ['.pdf', 'document'],
  ['.png', 'image'],
  ['.jpg', 'image'],
  ['.jpeg', 'image'],
  ['.svg', 'image'],
  ['.webp', 'image'],
  ['.html', 'html'],
  ['.htm', 'html'],
  ['.mp3', 'audio'],
  ['.wav', 'audio'],
  ['.ogg', 'audio'],
  ['.mp4', 'video'],
  ['.webm', 'video'],
  ['.json', 'data'],
  ['.csv', 'data'],
  ['.xlsx', 'data'],
]);

/**
 * A tool that is added here needs its own branch in readOutput, too: any name not handled there is
 * read as a generated image.
 */
const OUTPUT_TOOLS = new Set([
  'create_deliverable',
  'write_file',
  'edit_file',
  'create_canvas',
  'text_to_speech',
  'generate_image',
]);

/** Whether a part can hold a deliverable; all others are ignored. */
export const isOutputCall = (part: MessagePart): part is ToolCallPart & { result: string } =>
  part.type === 'tool_call' && part.status === 'done' && Boolean(part.result) && OUTPUT_TOOLS.has(part.name);

/** In the order of their creation. Several calls about the same file or canvas make one deliverable. */
export function extractDeliverablesFromMessages(
  messages: readonly ChatMessage[],
  conversationId: string,
): Deliverable[] {
  const found: Deliverable[] = [];
  // The index in the found list by source reference. The indexes hold because nothing is removed
  // from that list during the loop.
  const places = new Map<string, number>();
  const declaredIds = new Set<string>();
  // Shared by all calls of this run, so the changes of several edits add up across messages.
  const edits: EditCounts = new Map();
  /** Speech of this turn: a podcast that is declared after its parts replaces them. */
  let spoken: Deliverable[] = [];
  // Spoken parts to leave out at the end. Removing them at once would shift the indexes kept
  // above.
  const joined = new Set<Deliverable>();
  for (const { id: messageId, role, parts, createdAt } of messages) {
    if (role === 'user') spoken = [];
    if (role !== 'assistant') continue;
    for (const call of parts.filter(isOutputCall)) {
      const output = readOutput(call, messageId, edits);
      if (!output) continue;
      const place = output.sourceRef === undefined ? undefined : places.get(output.sourceRef);
      const known = place === undefined ? undefined : found[place];
      // A later output for a known source never adds an entry. Only a write or an edit updates the
      // old one: its type, title and preview win, even an undefined preview, while content from a
      // declaration stays. A declaration of a known file is dropped.
      if (place !== undefined && known) {
        // A file that was written again keeps its place, its id and its time.
        if (isFileTool(call.name)) found[place] = { ...known, ...output, id: known.id, conversationId };
        continue;
      }
      // Declarations without a source reference cannot be found by place, so a repeated one is
      // recognised by its id.
      if (call.name === 'create_deliverable') {
        if (declaredIds.has(output.id)) continue;
        declaredIds.add(output.id);
      }
      // The length before the push is the index that the new entry is about to get.
      if (output.sourceRef !== undefined) places.set(output.sourceRef, found.length);
      const deliverable = { ...output, createdAt: isoTime(createdAt), conversationId };
      found.push(deliverable);
      // Any other new audio file counts as made from the speech so far in this turn, and takes its
      // place.
      if (call.name === 'text_to_speech') spoken.push(deliverable);
      else if (output.type === 'audio' && output.source === 'file')
        spoken.forEach((part) => joined.add(part));
    }
  }
  return found.filter((deliverable) => !joined.has(deliverable));
}

/** The deliverables of each turn, by the message id of its last answer. A turn begins with a user message. */
export function extractMessageDeliverables(
  messages: readonly ChatMessage[],
  conversationId: string,
): Map<string, Deliverable[]> {
  // Starts with one turn, for answers that come before the first user message.
  const turns: ChatMessage[][] = [[]];
  for (const message of messages) {
    if (message.role === 'user') turns.push([]);
    turns.at(-1)?.push(message);
  }
  const byMessage = new Map<string, Deliverable[]>();
  for (const turn of turns) {
    const answer = turn.findLast(({ role }) => role === 'assistant');
    // Each turn is extracted by itself, so a file changed in two turns appears in both, and its
    // edits are counted from zero in each.
    const deliverables = extractDeliverablesFromMessages(turn, conversationId);
    if (answer && deliverables.length > 0) byMessage.set(answer.id, deliverables);
  }
  return byMessage;
}

type Output = Omit<Deliverable, 'createdAt' | 'conversationId'>;

/** How many places of each file were changed since it was last written as a whole. */
type EditCounts = Map<string, number>;

/**
 * File tools come first because they can do without a readable result: their path may be in the
 * arguments. A canvas needs a result but no success flag; the remaining tools must report success
 * as exactly true.
 */
function readOutput(call: ToolCallPart, messageId: string, edits: EditCounts): Output | undefined {
  const result = parseRecord(call.result);
  if (isFileTool(call.name)) return readChangedFile(call, result, messageId, edits);
  if (!result) return undefined;
  if (call.name === 'create_canvas') return readCanvas(result, messageId);
  if (result.success !== true) return undefined;
  return call.name === 'create_deliverable'
    ? readDeclaration(result, parseRecord(call.args) ?? {})
    : readMadeFile(call.name, result, messageId);
}

const isFileTool = (name: string): boolean => name === 'write_file' || name === 'edit_file';

function readChangedFile(
  { name, args }: ToolCallPart,
  result: Fields | undefined,
  messageId: string,
  edits: EditCounts,
): Output | undefined {
  // An unreadable result is not taken for an error, as the call itself has finished.
  if (result && isErrorResult(result)) return undefined;
  const path = normalizePath(result?.path) ?? normalizePath(parseRecord(args)?.path);
  const type = path === undefined ? undefined : extToDeliverableType(getExt(path));
  if (path === undefined || !type) return undefined;
  const isEdit = name === 'edit_file';
  const replacements = typeof result?.replacements === 'number' ? result.replacements : 0;
  // Writing the whole file sets the count to 0. An edit adds its replacements: 2 known and 3 new
  // make 5.
  const changes = isEdit ? (edits.get(path) ?? 0) + replacements : 0;
  edits.set(path, changes);
  // The id names the message and the path, so it stays the same whenever the messages are read
  // again.
  return {
    id: `auto-${isEdit ? 'ef' : 'wf'}-${messageId}-${path}`,
    type,
    title: basename(path),
    source: 'file',
    sourceRef: path,
    preview: changes > 0 ? TEXT[getLanguage()].changes(changes) : undefined,
  };
}

/**
 * The identifier is preferred as the reference, so a second canvas with the same identifier counts
 * as known and adds no entry.
 */
function readCanvas(result: Fields, messageId: string): Output | undefined {
  const canvasId = shownText(result.canvasId);
  if (!canvasId || isErrorResult(result)) return undefined;
  return {
    id: `auto-cv-${messageId}-${canvasId}`,
    type: 'document',
    title: `${shownText(result.title) || TEXT[getLanguage()].canvas}.md`,
    source: 'canvas',
    sourceRef: shownText(result.identifier) || canvasId,
  };
}

/** A generated audio file or image. */
function readMadeFile(tool: string, result: Fields, messageId: string): Output | undefined {
  // Without a path there is nothing to open, so the result is ignored even though it reported
  // success.
  const path = normalizePath(result.filePath);
  if (path === undefined) return undefined;
  const isSound = tool === 'text_to_speech';
  const fileName = shownText(result.fileName);
  return {
    id: `auto-${isSound ? 'tts' : 'img'}-${messageId}-${fileName || path}`,
    type: isSound ? 'audio' : 'image',
    title: fileName || basename(path),
    source: 'file',
    sourceRef: path,
    preview:
      isSound && result.textLength ? TEXT[getLanguage()].characters(shownText(result.textLength)) : undefined,
  };
}

/** A deliverable that the agent declared itself; the tool's result takes precedence over its arguments. */
function readDeclaration(result: Fields, args: Fields): Output | undefined {
  // The id recognises repeated declarations, so one without it is dropped.
  const id = shownText(result.deliverableId);
  if (!id) return undefined;
  const given = (field: string): string => shownText(result[field]) || shownText(args[field]);
  return {
    id,
    // The tool has validated these values.
    type: (given('type') || 'document') as Deliverable['type'],
    title: given('title') || TEXT[getLanguage()].untitled,
    source: (given('source') || 'inline') as Deliverable['source'],
    sourceRef: normalizePath(given('sourceRef')),
    content: textOr(args.content, '') || undefined,
    preview: given('preview') || undefined,
    metadata: isRecord(args.metadata) ? args.metadata : undefined,
  };
}

/** The current paths of moved files, by their former paths. */
export type FileMoves = ReadonlyMap<string, string>;

/**
 * Without moves the same array is returned, so a caller that compares by identity sees no change.
 * Otherwise moved files are copied with their new path and name, and the given objects stay
 * untouched.
 */
export function applyDeliverablePathOverrides(deliverables: Deliverable[], moves: FileMoves): Deliverable[] {
  if (moves.size === 0) return deliverables;
  return deliverables.map((deliverable) => {
    const { source, sourceRef } = deliverable;
    // Moves apply to files alone: the reference of a canvas is an identifier, which could equal a
    // path by chance.
    const path = source === 'file' && sourceRef !== undefined ? moves.get(sourceRef) : undefined;
    return path === undefined ? deliverable : { ...deliverable, sourceRef: path, title: basename(path) };
  });
}

export const applyMessageDeliverablePathOverrides = (
  byMessage: Map<string, Deliverable[]>,
  moves: FileMoves,
): Map<string, Deliverable[]> =>
  moves.size === 0
    ? byMessage
    : new Map(
        [...byMessage].map(([id, deliverables]) => [id, applyDeliverablePathOverrides(deliverables, moves)]),
      );

type Fields = Record<string, unknown>;

/**
 * A result without a success field is no error; the flag has to be exactly false.
 */
const isErrorResult = ({ error, success }: Fields): boolean => Boolean(error) || success === false;

/**
 * Backslashes become slashes, so 'Notes\Plan.MD' and 'Notes/Plan.MD' are one file when outputs are
 * merged. An empty path becomes undefined.
 */
const normalizePath = (path: unknown): string | undefined =>
  shownText(path).trim().replaceAll('\\', '/') || undefined;

/**
 * 'Plan.MD' gives '.md'. For 'v1.md/readme' the last dot is in the folder, which gives
 * '.md/readme'; no type has that extension, so the file is left out.
 */
const getExt = (path: string): string =>
  path.includes('.') ? path.slice(path.lastIndexOf('.')).toLowerCase() : '';

const extToDeliverableType = (extension: string) => EXT_DELIVERABLE_MAP.get(extension);

/**
 * Without a slash the whole path is the name. A path that ends in a slash would leave nothing, so
 * it is returned whole.
 */
const basename = (path: string): string => path.slice(path.lastIndexOf('/') + 1) || path;

/**
 * toISOString throws for an invalid date, and one bad message would then cost the whole list; the
 * current time is used instead.
 */
function isoTime(time: number): string {
  const date = new Date(time);
  return (Number.isNaN(date.getTime()) ? new Date() : date).toISOString();
}
