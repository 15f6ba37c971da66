/** The texts that a person composes: kept at every letter, by vault, until they are sent or saved. */
type Place =
  | 'message'
  | 'message-attachments'
  | 'message-model'
  | 'message-answered-at'
  | 'answer'
  | 'goal'
  | 'sidebar-name'
  | 'quick-capture'
  | 'inbox'
  | 'memory'
  | 'new-memory'
  | 'skill'
  | 'prompt-section'
  | 'task'
  | 'database-query';

/** A name like "memory:7" stands for one record of its place. */
export type DraftName = Place | `${Place}:${string}`;

/** The model that was chosen for the next message of a conversation, by the id of its record; null for a new one. */
export const messageModelDraft = (conversationId: string | null): DraftName =>
  `message-model:${conversationId ?? 'new'}`;
