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
  /** Null when it has been let go. */
  onDrag: (dragged: DraggedConversation | null) => void;
  onDrop: (drop: Drop, conversationId: string) => void;
  children: ReactNode;
}

/** Nothing is said of it: the keyboard has other ways, which these messages would not describe. */
const SILENT = {
  screenReaderInstructions: { draggable: '' },
  announcements: {
    onDragStart: () => undefined,
    onDragOver: () => undefined,
    onDragEnd: () => undefined,
    onDragCancel: () => undefined,
  },
};

/** Only close to the upper and the lower end: whoever picks up a row there may want to put it down beside it. */
const AUTO_SCROLL = { threshold: { x: 0, y: 0.08 }, acceleration: 6 };

/** Where conversations are dragged into folders, and the pinned ones into their order. */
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
      accessibility={SILENT}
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
                language={sidebar.language}
              />
            </div>
          )}
        </DragOverlay>,
        document.body,
      )}
    </DndContext>
  );
}
