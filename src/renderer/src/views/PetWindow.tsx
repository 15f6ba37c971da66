/*
 * Gets the chat state both by asking once and by listening, and sends either through the same show
 * function, which leaves out what the person has closed and joins a growing answer to the text on
 * screen. A click on the pet asks for a companion line, which then takes the place of the items.
 * Open and closed bubbles are remembered by item id, read ones by version, and all of this lasts
 * only as long as the window is mounted.
 */
import { AppWindow, EyeOff } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';

import type { PetChatItem, PetChatState } from '../../../shared/types/pet';
import { BrambleCreaturePet } from '../components/pet/BrambleCreaturePet';
import { continueText, normalizeState, statusText, staysClosed } from '../components/pet/pet-bubble-text';
import { PetBubble } from '../components/pet/PetBubble';
import { useCompanionLine } from '../components/pet/useCompanionLine';
import { useDragWindow } from '../components/pet/useDragWindow';
import { usePointerAreas } from '../components/pet/usePointerAreas';
import { useLanguage } from '../lib/language';

const TEXT = {
  en: { name: 'Bramble', showMain: 'Show the main window', hide: 'Hide the companion' },
  zh: { name: '阿棘', showMain: '显示主窗口', hide: '隐藏伴侣精灵' },
};

/** The whole window of the desktop pet: the creature, and above it at most one bubble with the news of the chat. */
export function PetWindow() {
  const language = useLanguage();
  const text = TEXT[language];
  const [items, setItems] = useState<PetChatItem[]>([]);
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set());
  // Holds the strings of versionOf, so an item with a later updatedAt counts as unread again.
  const [read, setRead] = useState<ReadonlySet<string>>(new Set());
  const speak = useCompanionLine((line) => setItems([line]));
  const { isDragged, handlers } = useDragWindow(() => void speak());
  // A ref, because the effect below runs once and its show function would see only the first value
  // of a state.
  const closed = useRef(new Map<string, PetChatItem>());
  const page = useRef<HTMLElement>(null);
  usePointerAreas(page);
  const [item] = items;

  useEffect(() => {
    const show = (state: PetChatState) => {
      const open = state?.items?.filter((next) => !staysClosed(closed.current, next));
      // The updater form gives the item now on screen. Texts are joined only under the same id;
      // another item keeps its text as it came.
      setItems(([shown]) =>
        normalizeState({ items: open }).map((next) =>
          next.id === shown?.id ? { ...next, text: continueText(shown.text, next.text) } : next,
        ),
      );
    };
    // Fetches what is already there when the window mounts. A failure is ignored, since later
    // states still come through the listener.
    window.api.petGetChatState().then(show, () => {});
    return window.api.onPetChatState(show);
  }, []);
  useEffect(() => {
    document.title = item ? statusText(item, language) : TEXT[language].name; // a plain window has a title bar
  }, [item, language]);

  // Without a second argument the bubble switches over; dismiss passes false to force it shut.
  // Opening and closing both mark the shown version as read.
  const toggle = ({ id }: PetChatItem, isOpen = !expanded.has(id)) => {
    const others = [...expanded].filter((other) => other !== id);
    setExpanded(new Set(isOpen ? [...others, id] : others));
    if (item) setRead(new Set([...read, versionOf(item)]));
  };
  const dismiss = (dismissed: PetChatItem) => {
    toggle(dismissed, false);
    // Has to be recorded before the clearing, because the state that follows goes through
    // staysClosed.
    closed.current.set(dismissed.id, dismissed);
    setItems([]);
    window.api.petChatClear(dismissed.id).catch(() => {}); // answers with the next newest item
  };

  return (
    <main ref={page} className="pet-window">
      {item && (
        <PetBubble
          key={item.id} // not of the version, or an open bubble would lose its place with each update
          item={item}
          isExpanded={expanded.has(item.id)}
          isUnread={!read.has(versionOf(item))}
          onToggle={() => toggle(item)}
          onDismiss={() => dismiss(item)}
        />
      )}
      <div className="pet-area" data-dragged={isDragged || undefined}>
        <div className="pet-grip" {...handlers}>
          <BrambleCreaturePet />
        </div>
        <div className="pet-controls">
          <button type="button" title={text.showMain} onClick={() => void window.api.petShowMainWindow()}>
            <AppWindow aria-hidden />
          </button>
          <button type="button" title={text.hide} onClick={() => void tuckAway()}>
            <EyeOff aria-hidden />
          </button>
        </div>
      </div>
    </main>
  );
}

/**
 * For example, 'chat:a' with an updatedAt of 3 becomes 'chat:a:3'.
 */
const versionOf = ({ id, updatedAt }: PetChatItem) => `${id}:${updatedAt}`;

/**
 * Saves the current config with only enabled changed, and saves nothing if there is none. Errors
 * end here, as the button does not wait for the result.
 */
async function tuckAway(): Promise<void> {
  try {
    const config = await window.api.petGetConfig();
    if (config) await window.api.petSetConfig({ ...config, enabled: false });
  } catch (error) {
    console.error('Failed to close pet:', error);
  }
}
