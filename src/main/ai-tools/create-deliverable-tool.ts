/*
 * Declares one output of the conversation, so that it can be shown as a card. A call must first
 * hold something to show, either content or a reference; a reference is then looked up in a way
 * that depends on its source. The answer repeats the data of the call with a new id and the
 * reference as it was found, but leaves out the content and the metadata.
 */
import { existsSync } from 'node:fs';
import { resolve } from 'node:path';

import { Type } from 'typebox';

import { parseWebAddress } from '../../platform/http';
import { randomLetters } from '../../shared/random-letters';
import { getVaultPath } from '../vault/current-vault';
import { resolvePathToRead } from '../vault/files/path-validator';
import { pathForTools } from '../vault/files/vault-path';
import { canvasMeant } from './canvas-tools';
import { defineTool, textEnum } from './define-tool';

const DESCRIPTION = `Declare an output of this conversation that the user can use directly: a document, an image, code, a chart or a report.
Deliverables appear as cards below your answer.
Do NOT call this for ordinary answers, analysis or questions and answers.`;

const text = (description: string) => Type.Optional(Type.String({ description }));

/** The window makes the card from the call and its answer; nothing is stored. */
export const createDeliverableTool = defineTool({
  name: 'create_deliverable',
  label: 'Create Deliverable',
  description: DESCRIPTION,
  parameters: Type.Object({
    type: textEnum(
      ['document', 'image', 'chart', 'html', 'audio', 'video', 'data'],
      'Kind of output; a report and code are a "document"',
    ),
    title: Type.String({ description: 'Title with its extension, e.g. report.md' }),
    source: textEnum(['canvas', 'file', 'inline', 'url'], 'Where the content is'),
    sourceRef: text('Canvas id, file path or URL'),
    content: text('The content itself, for source "inline"'),
    preview: text('A short hint, e.g. "3-page report" or "1024x768"'),
    metadata: Type.Optional(
      Type.Object({
        language: text('Language of code'),
        dimensions: text('Size of an image or video'),
        duration: text('Length of audio or video'),
        format: text('File format'),
      }),
    ),
  }),
  isAside: true,
  parallel: true,
  isHarmless: () => true,
  async run({ type, title, source, sourceRef, content, preview }) {
    // Content is enough for any source, and a reference is enough except for "inline": source
    // "file" with sourceRef "a.md" passes, source "inline" with the same sourceRef does not. Empty
    // strings count as missing. defineTool turns the exception into an `{ error }` answer.
    if (!content && (!sourceRef || source === 'inline')) {
      throw new Error(`There is nothing to show: give ${source === 'inline' ? 'content' : 'sourceRef'}`);
    }
    // The time alone could give two calls in the same millisecond one id, as this tool may run in
    // parallel; the letters tell them apart.
    const deliverableId = `del-${Date.now()}-${randomLetters(6)}`;
    // Without a reference there is nothing to look up, and the answer has no sourceRef.
    const shown = sourceRef && (await findSource(source, sourceRef));
    return { success: true, deliverableId, type, title, source, sourceRef: shown, preview };
  },
});

/** Refuses what a click on the card could not open. */
async function findSource(source: string, sourceRef: string): Promise<string> {
  if (source === 'canvas') return canvasMeant(sourceRef);
  // Called for its check alone: the result is dropped, and the next line returns the address as it
  // was sent.
  if (source === 'url') parseWebAddress(sourceRef);
  if (source !== 'file') return sourceRef;
  const { fullPath } = await resolvePathToRead(sourceRef);
  if (!fullPath || !existsSync(fullPath)) {
    throw new Error(
      `The user can open files of the vault only, and "${sourceRef}" is none: copy it there first`,
    );
  }
  const vault = getVaultPath();
  // resolve leaves an absolute path as it is, so a relative or full path that names the found file
  // directly goes back as sent. Only when resolvePathToRead has arrived at another path is the
  // file named anew.
  return fullPath === resolve(vault, sourceRef) ? sourceRef : pathForTools(vault, fullPath);
}
