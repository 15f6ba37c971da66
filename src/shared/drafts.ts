import { isRecord } from './values';

/**
 * What outlives an open form of what a person has typed and not saved. Fields that are not listed go with the form: a
 * choice or a switch that came back later would look as if it held.
 */
interface DraftPlace {
  /** The draft belongs to the open vault, and is not there in another one. */
  ofVault?: true;
  /** Written to the disk: these fields of a form, or all of the value. */
  texts?: true | readonly string[];
  /** Kept while the program runs, never written: text that may hold something secret. */
  inMemory?: true | readonly string[];
  /** The same for a masked field, but only while none is stored: nobody could see what stands in it. */
  secrets?: readonly string[];
  /** A choice that the main process acts upon: it is told at once. */
  atOnce?: true;
}

const OF_VAULT = { ofVault: true, texts: true } as const;

/** Every field and form that keeps a draft. A name like "memory:7" stands for one record of its place. */
const PLACES = {
  message: OF_VAULT,
  'message-attachments': OF_VAULT,
  'message-model': { ...OF_VAULT, atOnce: true },
  goal: OF_VAULT,
  'sidebar-name': OF_VAULT,
  answer: { inMemory: true }, // is of no use after a restart
  'quick-capture': { texts: true },
  inbox: OF_VAULT,
  memory: OF_VAULT,
  'new-memory': OF_VAULT,
  skill: OF_VAULT,
  'prompt-section': OF_VAULT,
  'task:new': { texts: true },
  task: { texts: ['name', 'cron', 'everyMinutes', 'at', 'prompt', 'startAt'] },
  channel: { texts: ['allowedIds'], secrets: ['credentials'] },
  'new-mcp-server': {
    texts: ['name', 'transport', 'command'],
    inMemory: ['args', 'env', 'url', 'headers'],
  },
  'mcp-server': { inMemory: ['command', 'args', 'url'], secrets: ['env', 'headers'] },
  'first-model': { texts: ['presetId', 'baseURL', 'modelId'], secrets: ['apiKey'] },
  provider: { texts: ['name', 'baseURL'], secrets: ['apiKey'] },
  model: { texts: ['name', 'contextWindow', 'embeddingDims'] },
  'search-provider': { secrets: ['apiKey'] },
  'image-provider': { texts: ['baseURL', 'defaultModel'], secrets: ['apiKey'] },
  'new-image-provider': { texts: ['name', 'providerType', 'baseURL', 'defaultModel'], secrets: ['apiKey'] },
  'speech-provider': { ofVault: true, texts: ['typedVoice', 'outputPath'], secrets: ['auth_values'] },
  tracing: { texts: ['host', 'publicKey', 'userId'], secrets: ['secretKey'] },
  'database-query': { texts: true },
} satisfies Record<string, DraftPlace>;

type Place = keyof typeof PLACES;
export type DraftName = Place | `${Place}:${string}`;

/** The model that was chosen for the next message of a conversation, by the id of its record; null for a new one. */
export const messageModelDraft = (conversationId: string | null): DraftName =>
  `message-model:${conversationId ?? 'new'}`;

/** Undefined for a name that an earlier version has stored. */
export function draftPlace(name: string): DraftPlace | undefined {
  const places: Readonly<Record<string, DraftPlace>> = PLACES;
  return places[name] ?? places[name.slice(0, name.indexOf(':'))];
}

/** What may be written to the disk; undefined when that is nothing. */
export function writablePart(name: string, value: unknown): unknown {
  const { texts = [] } = draftPlace(name) ?? {};
  return texts === true ? value : pickFields(value, texts);
}

/** The fields that outlive the open form; undefined for a place that keeps all of its value. */
export function lastingFields(name: string, isStored: (field: string) => boolean): string[] | undefined {
  const { texts = [], inMemory = [], secrets = [] } = draftPlace(name) ?? {};
  if (texts === true || inMemory === true) return undefined;
  return [...texts, ...inMemory, ...secrets.filter((field) => !isStored(field))];
}

/** These fields of a form; undefined when it has none of them. */
export function pickFields(value: unknown, fields: readonly string[]): unknown {
  const all = Object.entries(isRecord(value) ? value : {});
  const picked = all.filter(([key]) => fields.includes(key));
  if (picked.length === all.length && all.length > 0) return value;
  return picked.length > 0 ? Object.fromEntries(picked) : undefined;
}
