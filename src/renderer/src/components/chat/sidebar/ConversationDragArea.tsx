import {
  closestCenter,
  DndContext,
  type DragEndEvent,
  DragOverlay,
  PointerSensor,
  useSensor,
  useSensors,
} from '@dnd-kit/core';
import { SortableContext, verticalListSortingStrategy } from '@dnd-kit/sortable';
import type { ReactNode } from 'react';
import { createPortal } from 'react-dom';

import type { ConversationSummary } from '../../../../../shared/types/conversations';
import { AgentCard } from './AgentCard';
import { decideDrop, type Drop } from './decide-drop';
import type { SidebarState } from './sidebar-state';

export interface DraggedConversation {
  rowKey: string;
  conversation: ConversationSummary;
}

interface ConversationDragAreaProps {
  sidebar: SidebarState;
  sortableIds: string[];
  dragged: DraggedConversation | null;
  /** Null when the drag has ended. */
  onDrag: (dragged: DraggedConversation | null) => void;
  onDrop: (drop: Drop, conversationId: string) => void;
  children: ReactNode;
}

/** No screen reader announcements: keyboard users have other ways, which these messages would not describe. */
const NO_ANNOUNCEMENTS = {
  screenReaderInstructions: { draggable: '' },
  announcements: {
    onDragStart: () => undefined,
    onDragOver: () => undefined,
    onDragEnd: () => undefined,
    onDragCancel: () => undefined,
  },
};

/** Auto-scroll only very close to the upper and lower end: whoever picks up a row there may want to drop it nearby. */
const AUTO_SCROLL = { threshold: { x: 0, y: 0.08 }, acceleration: 6 };

/** Drag and drop context: conversations are dragged into folders, and pinned ones are reordered. */
export function ConversationDragArea({
  sidebar,
  sortableIds,
  dragged,
  onDrag,
  onDrop,
  children,
}: ConversationDragAreaProps) {
  const sensors = useSensors(useSensor(PointerSensor, { activationConstraint: { distance: 8 } }));

  const handleDragEnd = ({ over }: DragEndEvent) => {
    onDrag(null);
    const drop = dragged && decideDrop(dragged.rowKey, over?.id.toString(), sortableIds);
    if (drop) onDrop(drop, dragged.conversation.id);
  };
  return (
    <DndContext
      sensors={sensors}
      collisionDetection={closestCenter}
      accessibility={NO_ANNOUNCEMENTS}
      autoScroll={AUTO_SCROLL}
      onDragStart={({ active }) =>
        onDrag({ rowKey: String(active.id), conversation: active.data.current?.conversation })
      }
      onDragEnd={handleDragEnd}
      onDragCancel={() => onDrag(null)}
    >
      <SortableContext items={sortableIds} strategy={verticalListSortingStrategy}>
        {children}
      </SortableContext>
      {createPortal(
        <DragOverlay dropAnimation={null}>
          {dragged && (
            <div className="list-dragged">
              <AgentCard
                conversation={{ ...dragged.conversation, tags: [] }}
                providerPresetId={sidebar.modelPresetMap.get(dragged.conversation.lastModelId ?? '')}
                previewLines={0}
              />
            </div>
          )}
        </DragOverlay>,
        document.body,
      )}
    </DndContext>
  );
}
