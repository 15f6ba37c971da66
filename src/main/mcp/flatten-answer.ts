import { isRecord, textOr } from '../../shared/values';

/** Joins the answer of a tool to one text for the model. Blocks of other kinds than text are written as JSON. */
export function flattenAnswer({ content, structuredContent }: Record<string, unknown>): string {
  if (!Array.isArray(content)) return toText(content);
  return content.length === 0 && structuredContent
    ? toText(structuredContent)
    : content.map(blockText).join('\n');
}

/** Names images, recordings and files instead of quoting their bytes, which would fill the context of the model. */
function blockText(block: unknown): string {
  if (!isRecord(block)) return toText(block);
  const { type, text, data, mimeType, resource } = block;
  if (type === 'text') return toText(text);
  if (typeof data === 'string') return describeBytes(data, mimeType);
  if (!isRecord(resource) || typeof resource.blob !== 'string') return toText(block);
  const { uri, blob } = resource;
  return `${describeBytes(blob, resource.mimeType)} ${textOr(uri, '')}`.trim();
}

const describeBytes = (base64: string, mimeType: unknown): string =>
  `[${textOr(mimeType, 'file')}, ${Math.ceil((base64.length * 3) / 4 / 1024)} KB]`;

const toText = (value: unknown): string =>
  typeof value === 'string' ? value : (JSON.stringify(value) ?? '');
