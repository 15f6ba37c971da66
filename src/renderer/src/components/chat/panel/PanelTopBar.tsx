/*
 * Gathers what stands above the messages of a conversation from the session and a few hooks, and
 * hands it to two bars below each other. The conversation id steers most of it: while it is null,
 * neither project nor deliverables are rendered, and the goal bar gets the null too. The goal and
 * the functions that change it come from one hook call, so the bar shows the state that its own
 * buttons act on.
 */
import { isPlaceholderTitle } from '../../../../../shared/placeholder-titles';
import type { ChatSession } from '../../../hooks/chat/useChatSession';
import { moveToProject } from '../../../hooks/chat/useConversationList';
import { useDeliverables } from '../../../hooks/chat/useDeliverables';
import { useText } from '../../../lib/language';
import { DeliverableZone } from '../cards/deliverables/DeliverableZone';
import { ChatTopBar } from './ChatTopBar';
import { GoalStatusBar } from './goal/GoalStatusBar';
import { useGoal } from './goal/useGoal';
import { quietly } from './quietly';
import { ProjectIndicator } from './top-bar/ProjectIndicator';
import { SteerIndicator } from './top-bar/SteerIndicator';
import { useWindowTitle } from './useWindowTitle';

const TEXT = { en: 'Conversation', zh: '对话' };

interface PanelTopBarProps {
  session: ChatSession;
  /** Focuses the composer. */
  onFocusComposer: () => void;
}

/** Top bar of a conversation: its project, its deliverables and its goal. */
export function PanelTopBar({ session, onFocusComposer }: PanelTopBarProps) {
  const untitled = useText(TEXT);
  const { conversationId, conversations, currentSteer, openFilePreview } = session;
  const { goal, setGoalAction, controlGoal } = useGoal(conversationId);
  const deliverables = useDeliverables();
  // The list may have no row with this id, as when the id is null. The project id then becomes
  // null, as it also does for an empty string.
  const row = conversations.find(({ id }) => id === conversationId);
  // A placeholder counts as no title: the window title hook gets an empty string, and the hidden
  // heading falls back to the translated word.
  const title = isPlaceholderTitle(session.conversationTitle) ? '' : session.conversationTitle;
  useWindowTitle(title);
  return (
    <>
      {/* The empty screen has a heading of its own. */}
      {!session.isEmpty && <h1 className="sr-only">{title || untitled}</h1>}
      <ChatTopBar
        project={
          conversationId !== null && (
            <ProjectIndicator
              projectId={row?.projectId || null}
              onProjectChange={quietly((name) => moveToProject(conversationId, name))}
            />
          )
        }
        deliverables={
          conversationId !== null && (
            <DeliverableZone deliverables={deliverables} onOpenFilePreview={openFilePreview} />
          )
        }
        notice={currentSteer && <SteerIndicator currentSteer={currentSteer} />}
      />
      <GoalStatusBar
        goal={goal}
        conversationId={conversationId}
        isAnswering={session.status === 'submitted' || session.status === 'streaming'}
        onSet={setGoalAction}
        onControl={controlGoal}
        onDone={onFocusComposer}
      />
    </>
  );
}
