interface Offer {
  messageId: string;
  /** Platforms may number the messages of each chat anew. */
  chatId?: string;
  choices: string[];
}

/** The choices behind the buttons of sent messages. Kept in memory until one of them is clicked. */
const offers = new Map<string, Offer>();

const keyOf = (messageId: string, chatId = '') => `${chatId}\n${messageId}`;

export function setChoiceOptions(messageId: string, choices: string[], chatId?: string): void {
  offers.set(keyOf(messageId, chatId), { messageId, chatId, choices });
}

/** Without `chatId`, the first message with this id in any chat. */
export const getChoiceOptions = (messageId: string, chatId?: string): string[] | undefined =>
  find(messageId, chatId)?.choices;

/** Removes the choices, so that only the first click on a message counts. */
export function takeChoiceOptions(messageId: string, chatId?: string): string[] | undefined {
  const offer = find(messageId, chatId);
  if (offer) offers.delete(keyOf(offer.messageId, offer.chatId));
  return offer?.choices;
}

function find(messageId: string, chatId?: string): Offer | undefined {
  if (chatId === undefined) return [...offers.values()].find((offer) => offer.messageId === messageId);
  return offers.get(keyOf(messageId, chatId)) ?? offers.get(keyOf(messageId));
}
