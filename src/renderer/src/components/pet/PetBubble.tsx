/*
 * Shows one chat item as a bubble, either as a short preview or as full Markdown. Whether it is
 * open, unread or closed is decided by the parent, which hears of clicks through two callbacks.
 */
import { MessageCircle, X } from 'lucide-react';

import type { PetChatItem } from '../../../../shared/types/pet';
import { useLanguage } from '../../lib/language';
import { plainText } from '../../lib/plain-text';
import { BasicPetMarkdown } from './BasicPetMarkdown';
import { compactText, latestPart, statusText, writeInline } from './pet-bubble-text';

const CLOSE = { en: 'Close this message', zh: '关闭这条消息' };

interface Props {
  item: PetChatItem;
  isExpanded: boolean;
  isUnread: boolean;
  onToggle: () => void;
  onDismiss: () => void;
}

/**
 * A click on a link in the text follows the link and does not toggle the bubble.
 */
export function PetBubble({ item, isExpanded, isUnread, onToggle, onDismiss }: Props) {
  const language = useLanguage();
  return (
    // A click anywhere in the bubble opens it; for the keyboard, its head is a button whose clicks end up here as well.
    <div
      className="pet-bubble"
      data-expanded={isExpanded || undefined}
      onClick={({ target }) => !(target instanceof Element && target.closest('a')) && onToggle()}
    >
      <button type="button" className="pet-bubble-head" aria-expanded={isExpanded}>
        <MessageCircle aria-hidden />
        <span>{statusText(item, language)}</span>
        {isUnread && <i className="pet-unread" />}
      </button>
      {isExpanded ? (
        <BasicPetMarkdown content={writeInline(item.text)} />
      ) : (
        <p className="pet-text">{shortText(item.text)}</p>
      )}
      <button
        type="button"
        className="pet-bubble-close"
        title={CLOSE[language]}
        onClick={(event) => {
          // Without this the click would reach the bubble as well and toggle the item being
          // dismissed.
          event.stopPropagation();
          onDismiss();
        }}
      >
        <X aria-hidden />
      </button>
    </div>
  );
}

/**
 * Prefers the latest sentences. If nothing is left of them as plain text, the whole text is used,
 * so the preview is not needlessly empty.
 */
const shortText = (text: string): string => compactText(plainText(latestPart(text)) || plainText(text));
