/*
 * Draws the scrolling column of the memory screen: the parent's children on top, then either an
 * empty state or a virtualized list of cards. One div scrolls both parts, so the list has to know
 * how far down it begins. useHeight measures the block above it, and the Virtualizer takes that
 * height as its startMargin. The card in edit mode is found by its id and stays mounted even when
 * it is scrolled out of sight.
 */
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { Virtualizer } from 'virtua';

import type { MemoryItem } from '../../../../shared/types/memory';
import { useText } from '../../lib/language';
import { MascotMemoryBottle } from '../mascots/MascotMemoryBottle';
import { LoadFailure } from '../ui/LoadFailure';
import { MEMORY_TEXT } from './memory-texts';
import { MemoryCard } from './MemoryCard';
import type { useMemoryActions } from './useMemoryActions';

interface MemoryLibraryProps extends ReturnType<typeof useMemoryActions> {
  memories: MemoryItem[];
  /** The memories could not be read. */
  hasFailed: boolean;
  /**
   * Offered only while the list is empty. When a read fails with memories still on screen, the
   * cards stay and no failure is shown here.
   */
  onRetry: () => void;
  titleOf: (conversationId: string) => string;
  /** What stands above the list and scrolls with it. */
  children: ReactNode;
}

/** The list of memories. Only the cards in sight are rendered. */
export function MemoryLibrary(props: MemoryLibraryProps) {
  const { memories, hasFailed, onRetry, titleOf, actions, editingId, children } = props;
  const text = useText(MEMORY_TEXT);
  const scroller = useRef<HTMLDivElement>(null);
  const [header, headerHeight] = useHeight();
  // -1 when no card is being edited or the edited memory is not in this list. With the third
  // memory in edit mode it is 2, and keepMounted becomes [2].
  const editedPlace = memories.findIndex(({ id }) => id === editingId);

  return (
    <div ref={scroller} className="min-w-0 flex-1 overflow-y-auto [scrollbar-gutter:stable]">
      <div ref={header} className="mx-auto flex max-w-4xl flex-col gap-3 p-5 pb-3">
        {children}
      </div>
      {memories.length === 0 ? (
        <div className="ui-empty">
          <MascotMemoryBottle className="mb-3" />
          {hasFailed ? (
            <LoadFailure onRetry={onRetry} className="justify-center" />
          ) : (
            <>
              <p className="text-base font-medium">{text.noMemoriesYet}</p>
              <p className="text-sm text-muted-foreground">{text.getStarted}</p>
            </>
          )}
        </div>
      ) : (
        <div className="mx-auto max-w-4xl px-5 pb-3">
          <Virtualizer
            as="ul"
            item="li"
            scrollRef={scroller}
            startMargin={headerHeight}
            data={memories}
            keepMounted={editedPlace === -1 ? undefined : [editedPlace]} // scrolling must not close the editor
          >
            {(memory) => (
              <div key={memory.id} className="pb-2">
                <MemoryCard
                  memory={memory}
                  isEditing={memory.id === editingId}
                  titleOf={titleOf}
                  actions={actions}
                />
              </div>
            )}
          </Virtualizer>
        </div>
      )}
    </div>
  );
}

/** The current height of the element that gets the ref. */
function useHeight() {
  const element = useRef<HTMLDivElement>(null);
  const [height, setHeight] = useState(0);
  // A layout effect measures before the browser paints, so the list is not first seen with a
  // margin of 0. It runs once, which is enough because the header div is rendered in every state
  // of the library.
  useLayoutEffect(() => {
    if (!element.current) return;
    // offsetHeight counts the padding of the header, which is part of the distance to the list.
    const update = () => setHeight(element.current?.offsetHeight ?? 0);
    update();
    const observer = new ResizeObserver(update);
    observer.observe(element.current);
    return () => observer.disconnect();
  }, []);
  return [element, height] as const;
}
