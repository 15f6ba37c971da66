/*
 * Lays out the chat screen and connects one chat session to the sidebar, the messages, the
 * composer, the open requests and the overlays. The session object is created here and handed
 * down, so these parts work on the same conversation. The composer and the requests are rendered
 * at a fixed spot, while the layouts for an empty and a filled conversation hold only places for
 * them. Focus goes through one ref to the input, which starting a conversation and answering a
 * question both use. A switch that another view asks for comes in through props and is reported
 * back as soon as it has been started.
 */
import { type MouseEvent, useCallback, useEffect, useRef, useState } from 'react';

import type { ConversationSummary } from '../../../../../shared/types/conversations';
import type { HilAnswer } from '../../../../../shared/types/messages';
import type { FoundText } from '../../../hooks/chat/open-conversations';
import { useChatSession } from '../../../hooks/chat/useChatSession';
import { loadConversations } from '../../../hooks/chat/useConversationList';
import { useSubagentStream } from '../../../hooks/chat/useSubagentStream';
import { useLanguage } from '../../../lib/language';
import type { AIService } from '../../../services/AIService';
import { PendingConfirmations } from '../cards/confirmation/PendingConfirmations';
import { OpenQuestions } from '../cards/question/OpenQuestions';
import { ChatEmptyState } from '../empty-state/ChatEmptyState';
import { promptFor, SCENARIOS } from '../empty-state/scenarios';
import type { ChatInputHandle } from '../input/ChatInput';
import { hasDraft } from '../input/draft';
import { ChatConversationArea } from './ChatConversationArea';
import { ChatPanelOverlays, type OpenContextMenu } from './ChatPanelOverlays';
import { useConversationCompact } from './compaction/useConversationCompact';
import { type ModelChoice, PanelComposer } from './PanelComposer';
import { PanelSidebar } from './PanelSidebar';
import { PanelTopBar } from './PanelTopBar';
import { PetChatSync } from './pet/PetChatSync';
import { quietly } from './quietly';
import { ChatSidebarShell } from './sidebar-frame/ChatSidebarShell';
import { useResizableSidebar } from './sidebar-frame/useResizableSidebar';
import { useChatPanelAnimations } from './useChatPanelAnimations';
import { useChatSettings } from './useChatSettings';
import { useMovable } from './useMovable';

/**
 * `ChatPanel` names its own props and gathers the rest as `modelChoice`, which it spreads into
 * `PanelComposer`. A new prop that is not taken out by name there would end up in the composer
 * too.
 */
export interface ChatPanelProps extends ModelChoice {
  aiService: AIService;
  /** Set when another view wants to open a conversation here; the chat switches to it and reports that. */
  pendingSwitchConversationId: string | null;
  /** The message in it that the person has searched for. */
  pendingFoundText?: FoundText;
  onSwitchConversationConsumed: () => void;
  conversationPreviewLines: number;
}

/**
 * The chat screen. It does not re-render while an answer streams: the components that show the answer subscribe to
 * it.
 */
export function ChatPanel({
  aiService,
  pendingSwitchConversationId,
  pendingFoundText,
  onSwitchConversationConsumed,
  conversationPreviewLines,
  ...modelChoice
}: ChatPanelProps) {
  const language = useLanguage();
  const session = useChatSession(aiService);
  const { conversationId, status, isEmpty, isRestoring, isBeginning } = session;
  const { newConversation, switchConversation, onHilSubmit } = session;
  const { density, yoloMode, toggleYolo, scheduleJobs } = useChatSettings();
  const { isCompacting, compactedMessageIds, handleCompactStart } = useConversationCompact({
    conversationId,
    saveCompactResult: session.saveCompactResult,
  });
  const sidebar = useResizableSidebar();
  const [contextMenu, setContextMenu] = useState<OpenContextMenu | null>(null);
  // Cancels the browser's own menu and keeps the pointer position relative to the window, together
  // with the conversation as it was at the click. A second call replaces the whole object, so
  // position and conversation always belong together.
  const openContextMenu = useCallback((event: MouseEvent, conversation: ConversationSummary) => {
    event.preventDefault();
    setContextMenu({ x: event.clientX, y: event.clientY, conversation });
  }, []);
  // Handed only to `ChatConversationArea`, so it holds no element while the empty state is shown.
  const chatPane = useRef<HTMLDivElement>(null);
  useChatPanelAnimations(chatPane, { conversationId, isEmpty, status });

  // Starts the switch and reports it at once, without waiting for the conversation to load. The
  // effect runs again when any dependency changes, the callbacks included, so the owner has to set
  // the id back to null: with the same id still there, a rerun would switch to that conversation
  // once more.
  useEffect(() => {
    if (pendingSwitchConversationId === null) return;
    quietly(switchConversation)(pendingSwitchConversationId, pendingFoundText);
    onSwitchConversationConsumed();
  }, [pendingSwitchConversationId, pendingFoundText, onSwitchConversationConsumed, switchConversation]);
  // Whatever the subscription returns becomes the clean-up of the effect. Without
  // `window.internal` there is neither a subscription nor a clean-up.
  useEffect(() => window.internal?.onScheduledJobsChanged(() => void loadConversations()), []);

  const input = useRef<ChatInputHandle>(null);
  const focusComposer = useCallback(() => input.current?.focus(), []);
  // The same path serves a conversation inside a folder and one without. The composer gets the
  // focus right after the call, so one can type without another click.
  const startConversation = useCallback(
    (folderId?: string) => {
      newConversation(folderId);
      focusComposer();
    },
    [newConversation, focusComposer],
  );
  /**
   * Focuses the composer after the answer, because the disabled card loses the focus and an IME needs it before the
   * first key press. Not while there is a draft, which a second press of Enter would send.
   */
  const answerQuestion = useCallback(
    async (callId: string, answer: HilAnswer) => {
      // If this rejects, the focus stays where it is and the caller gets the error.
      const hasArrived = await onHilSubmit(callId, answer);
      // Checked only after the wait, so that a draft begun while the answer was on its way counts
      // as well.
      if (!hasDraft()) focusComposer();
      return hasArrived;
    },
    [onHilSubmit, focusComposer],
  );
  // `composer.place` goes into whichever layout is shown, and `composer.content` is rendered once
  // at the root. Put directly into both layouts, the composer would be unmounted by React when the
  // first message replaces the empty state, and would lose its local state.
  const composer = useMovable(
    <PanelComposer
      {...modelChoice}
      input={input}
      session={session}
      yoloMode={yoloMode}
      onToggleYolo={toggleYolo}
      isCompacting={isCompacting}
      onCompactStart={handleCompactStart}
    />,
  );
  // Any conversation can ask, and the one on screen shows it: an unseen confirmation would time out as refused.
  const confirmations = useMovable(
    <>
      <PendingConfirmations />
      <OpenQuestions onAnswer={answerQuestion} />
    </>,
  );
  // An id that is set but has no entry among the sub-agents counts as a closed sheet, so the
  // requests then stay above the composer.
  const isSheetOpen = useSubagentStream(({ subagents, activeSubagentId }) =>
    subagents.has(activeSubagentId ?? ''),
  );
  // Above the composer, where whoever has scrolled up sees the requests as well.
  const composerBlock = (
    <>
      {!isSheetOpen && ( // the sheet would cover them
        <div className="composer-width">
          <div className="oldest-below open-requests">{confirmations.place}</div>
        </div>
      )}
      {composer.place}
    </>
  );
  const topBar = <PanelTopBar session={session} onFocusComposer={focusComposer} />;
  // Called as a function and not used as a component. A component defined during render would be a
  // new type each time, and React would remount everything below it.
  const conversationArea = () => {
    // An empty message list alone is not enough. While a conversation is being restored or begun,
    // the list can be empty too, and the start screen would flash up before the messages. With
    // `isEmpty` and `isRestoring` both true, the conversation area is shown.
    if (isEmpty && !isRestoring && !isBeginning) {
      return (
        <div className="chat-column">
          {topBar}
          <ChatEmptyState
            status={status}
            scenarios={SCENARIOS}
            composerBlock={composerBlock}
            onSelectScenario={(scenario) =>
              void session.sendScenarioPrompt(promptFor(scenario, language), scenario.label[language])
            }
          />
        </div>
      );
    }
    return (
      <ChatConversationArea
        topBar={topBar}
        chatPaneRef={chatPane}
        composerBlock={composerBlock}
        isRestoring={isRestoring}
        density={density}
        isCompacting={isCompacting}
        compactedMessageIds={compactedMessageIds}
        onHilSubmit={answerQuestion}
        onOpenSubagentSidebar={session.openSubagentSidebar}
        onOpenFilePreview={session.openFilePreview}
        onOpenWebPreview={session.openWebPreview}
      />
    );
  };

  // The place for the requests appears exactly once: with the sheet closed it is in
  // `composerBlock` and the overlays get `false`; with the sheet open it is the other way round.
  // Both conditions have to change together, or the requests would have two places or none.
  return (
    <div className="chat-panel">
      <ChatSidebarShell
        sidebarElement={
          <PanelSidebar
            session={session}
            jobs={scheduleJobs}
            models={modelChoice.models}
            providers={modelChoice.providers}
            conversationPreviewLines={conversationPreviewLines}
            onNew={startConversation}
            onFocusComposer={focusComposer}
            isCollapsed={sidebar.sidebarCollapsed}
            onToggleCollapse={sidebar.toggleSidebarCollapsed}
            onContextMenu={openContextMenu}
          />
        }
        sidebarCollapsed={sidebar.sidebarCollapsed}
        sidebarWidth={sidebar.sidebarWidth}
        isResizing={sidebar.isResizing}
        onStartResizing={sidebar.startResizing}
      />
      <div className="min-w-0 flex-1">{conversationArea()}</div>
      {composer.content}
      {confirmations.content}
      <PetChatSync />
      <ChatPanelOverlays
        session={session}
        contextMenu={contextMenu}
        confirmations={isSheetOpen && confirmations.place}
        onCloseContextMenu={() => setContextMenu(null)}
        onFocusComposer={focusComposer}
      />
    </div>
  );
}
