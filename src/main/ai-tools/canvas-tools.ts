/*
 * Lets the model create, read, rewrite and publish canvases. The tools are shared by all runs and
 * find their conversation and sub-agent through calling-session, so they depend on being called
 * through callFrom. Reading, updating and publishing first resolve the identifier with
 * canvasMeant, and answer with notFound when that leads to no canvas. Creating records the maker
 * in `makers`, which isOwn consults to keep the canvases of sub-agents apart.
 */
import { Type } from 'typebox';

import { FAILURES, textOf } from '../../shared/failures';
import type { CanvasRecord } from '../../shared/types/canvas';
import { findNote, notePathFor } from '../canvas/canvas-note';
import {
  createCanvas,
  listCanvases,
  ownIdentifier,
  publishCanvas,
  readCanvas,
  rememberCanvasRead,
  updateCanvas,
} from '../canvas/canvas-service';
import { callingSession, callingSubagent } from './calling-session';
import { defineTool } from './define-tool';
import { steersNothing } from './steers-nothing';

const identifierOf = Type.String({ description: 'Canvas identifier' });
/** Which sub-agent has made a canvas, by its id. All others are of the agents of the conversations themselves. */
const makers = new Map<string, object>();
/**
 * Both the conversation and the maker must match. For the conversation's own agent the maker is
 * undefined on both sides, since such a canvas has no entry. Sub-agents are compared by object
 * identity, and the map lives only in memory: after a restart their canvases count as the
 * conversation's.
 */
const isOwn = ({ id, meta }: CanvasRecord): boolean =>
  meta.conversationId === (callingSession()?.getSessionId() ?? 'unknown') &&
  makers.get(id) === callingSubagent();
/** The canvas that a call means. */
export const canvasMeant = (identifier: string) =>
  ownIdentifier(identifier, callingSession()?.getSessionId(), isOwn);

/** Whether a call may change the note of a canvas unasked, or save it in this folder, as it may write any other note. */
async function mayChangeNote(identifier: string, targetFolder?: string): Promise<boolean> {
  // A canvas that doesn't exist has no note to protect. Without a target folder the list of paths
  // is then empty, `every` yields true, and the call goes on to report that nothing was found.
  const canvas = await readCanvas(await canvasMeant(identifier));
  const note = canvas && (await findNote(canvas));
  // An empty folder is still a folder to check; only undefined, as from update_canvas, means that
  // nothing is saved elsewhere.
  const wanted = targetFolder === undefined ? [] : [notePathFor(canvas?.meta.title ?? '', targetFolder)];
  const answers = [...(note ? [note.path] : []), ...wanted].map(steersNothing);
  // One path that needs asking is enough to ask: publishing a canvas with a note in one folder to
  // another folder checks both.
  return (await Promise.all(answers)).every(Boolean);
}

/** Names the canvases that there are: after a compaction the model may not know them, and would create a second one. */
async function notFound(identifier: string): Promise<object> {
  const error = textOf(FAILURES.noCanvas, { id: identifier });
  const conversationId = callingSession()?.getSessionId();
  // The list is narrowed by isOwn, so a sub-agent is told only of canvases it made itself, and the
  // conversation's agent of none made by sub-agents.
  const own = conversationId ? await listCanvases(conversationId) : [];
  const canvases = own.filter(isOwn).map(({ id, meta }) => ({ identifier: id, title: meta.title }));
  return { error, ...(canvases.length > 0 && { canvases }) };
}

export const createCanvasTool = defineTool({
  name: 'create_canvas',
  label: 'Create Canvas',
  description: 'Create a new canvas (AI delivery panel).',
  parameters: Type.Object({
    title: Type.String({ description: 'Canvas title' }),
    content: Type.String({ description: 'Canvas Markdown content' }),
    identifier: Type.Optional(Type.String({ description: 'Unique identifier' })),
  }),
  isHarmless: ({ title }) => steersNothing(notePathFor(title)), // the note that it may become
  failsCall: true,
  async run(params) {
    const conversationId = callingSession()?.getSessionId();
    const { id, meta } = await createCanvas({ ...params, conversationId }, isOwn);
    const maker = callingSubagent();
    // Comes after createCanvas, because the id is known only then. The entry is removed for the
    // conversation's agent, or one left by a sub-agent under the same id would keep isOwn from
    // matching.
    if (maker) makers.set(id, maker);
    else makers.delete(id);
    // The id may differ from the one asked for: with "plan" wanted and "plan-2" returned, the hint
    // tells the model which to use from now on. Without a wanted identifier, or with the same one,
    // no hint is added.
    const isOther = params.identifier && params.identifier !== id;
    const hint = `The identifier "${params.identifier}" belongs to another canvas. This one is "${id}".`;
    return { canvasId: id, identifier: id, title: meta.title, ...(isOther && { hint }) };
  },
});

export const readCanvasTool = defineTool({
  name: 'read_canvas',
  label: 'Read Canvas',
  description: 'Read a canvas by identifier.',
  parameters: Type.Object({ identifier: identifierOf }),
  parallel: true,
  isHarmless: () => true,
  failsCall: true,
  async run({ identifier }) {
    const canvas = await readCanvas(await canvasMeant(identifier));
    if (!canvas) return notFound(identifier);
    await rememberCanvasRead(canvas);
    const { title, status, updatedAt } = canvas.meta;
    // Returns the identifier from the canvas, not the argument, as canvasMeant may have resolved
    // it to a different one.
    return { identifier: canvas.meta.identifier, title, content: canvas.content, status, updatedAt };
  },
});

export const updateCanvasTool = defineTool({
  name: 'update_canvas',
  label: 'Update Canvas',
  description:
    "Update a canvas's content. Former texts lie in `.marigrove/canvas/.versions/IDENTIFIER/`: bring one back with this tool, never with `cp`.",
  parameters: Type.Object({
    identifier: identifierOf,
    content: Type.String({ description: 'New Markdown content' }),
  }),
  isHarmless: ({ identifier }) => mayChangeNote(identifier),
  failsCall: true,
  async run({ identifier, content }) {
    const canvas = await updateCanvas(await canvasMeant(identifier), content, 'ai');
    if (!canvas) return notFound(identifier);
    const { status, updatedAt } = canvas.meta;
    return { identifier: canvas.meta.identifier, status, updatedAt, hint: canvas.hint };
  },
});

export const publishCanvasTool = defineTool({
  name: 'publish_canvas',
  label: 'Publish Canvas',
  description: 'Publish a canvas to the vault.',
  parameters: Type.Object({
    identifier: identifierOf,
    targetFolder: Type.Optional(Type.String({ description: 'Target folder in vault' })),
  }),
  // The default '' makes mayChangeNote check a destination even when the model names no folder;
  // `run` passes the missing folder on as undefined.
  isHarmless: ({ identifier, targetFolder = '' }) => mayChangeNote(identifier, targetFolder),
  failsCall: true,
  run: async ({ identifier, targetFolder }) =>
    (await publishCanvas(await canvasMeant(identifier), targetFolder)) ?? notFound(identifier),
});
