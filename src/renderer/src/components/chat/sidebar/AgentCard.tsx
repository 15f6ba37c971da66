/*
 * Renders the card of one conversation: a mark, the title with its age, and below them an optional
 * preview and some tags. While a name field is passed in, it takes the place of title and age, and
 * preview and tags are hidden, so the card shrinks to one row during editing. The card keeps no
 * state of its own; language and current time come from hooks, the rest from props.
 */
import { MessageSquare, Pin } from 'lucide-react';
import type { ReactNode } from 'react';

import { sayTitle } from '../../../../../shared/placeholder-titles';
import type { ConversationSummary } from '../../../../../shared/types/conversations';
import { PENDING_CONVERSATION_TITLE } from '../../../hooks/chat/conversation-title-generation';
import { useNow } from '../../../hooks/useNow';
import { classNames } from '../../../lib/class-names';
import { useLanguage } from '../../../lib/language';
import { plainPreview } from '../../../lib/plain-text';
import { ProviderIcon } from '../../ui/ProviderIcon';
import { formatAge } from './conversation-age';

/**
 * Further tags are only counted: with five tags the card shows the first two and then +3.
 */
const SHOWN_TAGS = 2;

interface AgentCardProps {
  conversation: ConversationSummary;
  /** Provider preset of the model that answered last. */
  providerPresetId?: string;
  /**
   * Becomes the line clamp of the preview; 0 leaves the preview out altogether.
   */
  previewLines: number;
  /** Input that replaces the title while that is being edited. */
  nameField?: ReactNode;
}

/** Card of a conversation in the list. */
export function AgentCard({
  conversation: { title, isPinned, updatedAt, preview, tags = [] },
  providerPresetId,
  previewLines,
  nameField,
}: AgentCardProps) {
  const language = useLanguage();
  const now = useNow();
  // Compares the stored title, before sayTitle turns it into wording for the language; a pending
  // title pulses.
  const isPending = title === PENDING_CONVERSATION_TITLE;
  return (
    <div className="min-w-0 flex-1">
      <div className="flex h-7.5 items-center gap-2">
        <ConversationMark isPinned={isPinned} providerPresetId={providerPresetId} />
        {nameField ?? (
          <>
            <span
              className={classNames('list-card-title', isPending && 'animate-pulse')}
              data-tip={sayTitle(title, language)}
            >
              {sayTitle(title, language)}
            </span>
            <time className="font-mono text-2xs text-faint tabular-nums">
              {formatAge(updatedAt, language, now)}
            </time>
          </>
        )}
      </div>
      {!nameField && previewLines > 0 && preview && (
        <p className="list-card-preview" style={{ WebkitLineClamp: previewLines }}>
          {plainPreview(preview)}
        </p>
      )}
      {!nameField && tags.length > 0 && (
        <div className="flex gap-1.5 pb-1 pl-6 text-2xs leading-4.5 text-faint">
          {tags.slice(0, SHOWN_TAGS).map((tag) => (
            <span key={tag} className="truncate">
              #{tag}
            </span>
          ))}
          {tags.length > SHOWN_TAGS && <span>+{tags.length - SHOWN_TAGS}</span>}
        </div>
      )}
    </div>
  );
}

/**
 * The order of the checks is the priority: a pin hides the provider icon, and the speech bubble is
 * left for conversations that have neither.
 */
function ConversationMark({ isPinned, providerPresetId }: { isPinned: boolean; providerPresetId?: string }) {
  if (isPinned) return <Pin className="fill-current text-primary" aria-hidden />;
  if (providerPresetId) {
    return <ProviderIcon providerId={providerPresetId} className="shrink-0 text-muted-foreground" />;
  }
  return <MessageSquare className="text-faint" aria-hidden />;
}
