import { statSync } from 'node:fs';

import type { ImageBlock } from '../../../platform/llm';
import type { StoredMessage } from '../../../platform/session-files';
import { tryTo } from '../../../shared/values';
import { type ModelSetting, modelSupportsVision } from '../../model/model-access';
import { DEFAULT_CONTEXT_WINDOW, IMAGE_TOKEN_ESTIMATE } from '../../model/token-estimation';
import type { SentFiles, SentImage } from '../../sessions/session-records';
import { findMovedFile, getVaultPath } from '../../vault/current-vault';
import { pathForTools } from '../../vault/files/vault-path';
import { processImageForLLM } from './images';

const ATTACHED = 'Attached';
/** Otherwise a model answers about a note or a picture that it no longer sees. */
const NOT_SHOWN = 'Attached, not shown here; read it again if needed';

/**
 * A text with the paths of its files at the end, in the form that tools take. Those that the model does not see beside the
 * text are marked.
 */
export function withAttached(
  text: string,
  sent: readonly SentFiles[],
  isShown: (path: string) => boolean = () => true,
): string {
  const paths = sent.flatMap(({ images = [], files = [] }) => [...images.map(({ path }) => path), ...files]);
  const listOf = (label: string, list: string[]) => {
    const named = list.map((path) => pathForTools(getVaultPath(), findMovedFile(path)));
    return list.length > 0 && `[${label}: ${[...new Set(named)].join(', ')}]`;
  };
  const shown = listOf(ATTACHED, paths.filter(isShown));
  const others = listOf(
    NOT_SHOWN,
    paths.filter((path) => !isShown(path)),
  );
  return [text, shown, others].filter(Boolean).join('\n\n');
}

/** For an earlier question whose pictures are left out after all. */
export const markNotShown = (text: string): string =>
  text.replace(/\n\n\[Attached: (?=[^\n]*\](?:\n\n\[Attached, [^\n]*\])?$)/, `\n\n[${NOT_SHOWN}: `);

const MAX_PICTURES = 9;
/** Share of the context window for the pictures of earlier messages. */
const PICTURES_SHARE = 1 / 4;

/**
 * How many of the pictures a model with this context window no longer gets. They are left out several at a time, because
 * each change of an earlier message invalidates the prompt cache of the endpoint: of many pictures, the newest 5 to 9
 * stay.
 */
export function countLeftOut(pictures: number, contextWindow: number): number {
  const most = Math.min(MAX_PICTURES, Math.floor((contextWindow * PICTURES_SHARE) / IMAGE_TOKEN_ESTIMATE));
  if (most === 0) return pictures;
  const atOnce = Math.ceil(most / 2);
  return Math.max(0, Math.ceil((pictures - most) / atOnce) * atOnce);
}

/**
 * The pictures of these messages that a model with vision gets once more, by message and path. Those that cannot be read
 * are left out: their names stay in the message.
 */
export async function readEarlierPictures(
  messages: readonly StoredMessage[],
  files: ReadonlyMap<StoredMessage, SentFiles>,
  model: ModelSetting,
): Promise<Map<StoredMessage, Map<string, ImageBlock>>> {
  const pictures = new Map<StoredMessage, Map<string, ImageBlock>>();
  if (!modelSupportsVision(model)) return pictures;
  const sent = messages.flatMap((message) =>
    (files.get(message)?.images ?? []).map((image) => ({ message, image })),
  );
  const rest = sent.slice(countLeftOut(sent.length, model.contextWindow || DEFAULT_CONTEXT_WINDOW));
  const read = await Promise.all(rest.map(({ image }) => readAgain(image)));
  rest.forEach(({ message, image }, index) => {
    const picture = read[index];
    const shown = pictures.get(message) ?? new Map<string, ImageBlock>();
    if (picture) pictures.set(message, shown.set(image.path, picture));
  });
  return pictures;
}

async function readAgain({ path, size }: SentImage): Promise<ImageBlock | undefined> {
  const present = findMovedFile(path);
  const isChanged = size !== undefined && tryTo(() => statSync(present).size) !== size;
  const image = isChanged ? undefined : await processImageForLLM(present).catch(() => undefined);
  return image && { type: 'image', data: image.base64, mimeType: image.mimeType };
}
