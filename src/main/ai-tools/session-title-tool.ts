/*
 * Gives the agent a tool to name the conversation it is called from. A call must pass three checks
 * in order: the title has text, there is a calling session, and no title of the person's own
 * stands in the way. Only then is the name written. A refusal comes back as a normal result with
 * its reason, so the model can read it.
 */
import { Type } from 'typebox';

import { startOf } from '../../shared/cut-text';
import { FAILURES } from '../../shared/failures';
import { log } from '../logging/logger';
import { callingSession } from './calling-session';
import { defineTool } from './define-tool';

const logger = log.scope('session-title');

/** Default titles, which the agent may replace even when the person has set one of them. */
const PLACEHOLDER_TITLES = ['New Session', 'New Conversation', '新对话'];

/** For models that send a whole text. */
const MAX_TITLE = 200;

const DESCRIPTION = `Set or update the title of the current conversation.

When to use:
- The conversation has no title yet (placeholder like "新对话"/"New Conversation") and the user's topic is now clear
- The current title no longer matches the conversation topic (topic shifted significantly)

Title guidelines:
- Chinese: concise, no more than 10 characters
- English: 3-7 words, sentence case
- The title should help the user quickly identify this conversation in a list
- Do NOT add quotes, punctuation commentary, or explanations in the title

When NOT to use:
- If the user's message is too vague to determine a topic (e.g., just "hi")
- If the conversation already has a good title that still applies`;

/** Lets the agent name its conversation, unless the person has named it. */
export const setSessionTitleTool = defineTool({
  name: 'set_session_title',
  label: 'Set Session Title',
  description: DESCRIPTION,
  parameters: Type.Object({
    title: Type.String({
      description:
        'The conversation title (Chinese ≤10 chars, English 3-7 words). Plain text only, no quotes.',
    }),
    reason: Type.String({ default: '', description: 'Brief explanation of why this title was chosen' }),
  }),
  isAside: true,
  isHarmless: () => true,
  failure: FAILURES.titleFailed,
  run({ title: asked, reason }) {
    // Trimming comes before cutting, so blanks in front do not use up the 200 characters. A title
    // of blanks alone ends up empty and is refused on the next line.
    const title = startOf(asked.trim(), MAX_TITLE);
    if (!title) return { error: FAILURES.noTitle.text };
    const session = callingSession();
    if (!session) return { error: FAILURES.noConversation.text };
    const current = session.getSessionName() ?? '';
    // Both halves are needed: a flagged 'Mine' is kept, a flagged '新对话' may be replaced, and a
    // name without the flag may be replaced whatever it is. Placeholders are compared exactly,
    // including upper and lower case.
    if (session.getLastSessionMeta()?.customTitle && !PLACEHOLDER_TITLES.includes(current)) {
      return { skipped: true, reason: `Conversation already has a custom title: "${current}"` };
    }
    session.setSessionName(title);
    logger.debug('Title set via tool call', session.getSessionId(), title, reason);
    return { success: true, title };
  },
});
