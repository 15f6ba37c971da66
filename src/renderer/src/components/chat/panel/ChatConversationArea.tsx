import { type ComponentProps, type ReactNode, type Ref, useState } from 'react';
import { Group, Panel } from 'react-resizable-panels';

import {
  closeAllFilePreview,
  closeFilePreview,
  openFilePreview,
  useFilePreviewState,
} from '../../../hooks/chat/useFilePreviewState';
import { FilePreviewPanel } from '../../reading/preview/FilePreviewPanel';
import { ChatSkeleton } from '../../ui/Skeleton';
import { SplitEdge } from '../../ui/SplitEdge';
import { useIsAsking } from '../cards/confirmation/pending-confirmations';
import { ConversationMessages } from '../messages/ConversationMessages';

interface ChatConversationAreaProps extends ComponentProps<typeof ConversationMessages> {
  topBar: ReactNode;
  /** Fades in when another conversation is opened. */
  chatPaneRef: Ref<HTMLDivElement>;
  composerBlock: ReactNode;
  /** The conversation is still loading; the composer works already. */
  isRestoring: boolean;
}

/**
 * Tells by CSS variables how tall the composer is, which queued messages make taller: the end of the message list has to
 * stay readable above it, and toasts must not cover its buttons.
 */
function followComposerHeight(composer: HTMLElement): () => void {
  const { style } = document.body; // not of the root, whose variables reach every element
  const observer = new ResizeObserver(() => {
    composer.parentElement?.style.setProperty('--composer-height', `${composer.offsetHeight}px`);
    style.setProperty('--toasts-above', `min(${composer.offsetHeight}px + 0.5rem, 100vh - 6rem)`);
  });
  observer.observe(composer);
  return () => {
    observer.disconnect();
    style.removeProperty('--toasts-above');
  };
}

const measured = (composer: HTMLElement | null) => (composer ? followComposerHeight(composer) : undefined);

/** The panel library restores the size by panel id; a random id makes every preview open at its default size. */
function PreviewPanel({ children }: { children: ReactNode }) {
  const [id] = useState(() => crypto.randomUUID());
  return (
    <Panel id={id} defaultSize="45%" minSize="25%">
      {children}
    </Panel>
  );
}

/**
 * A conversation with the composer floating over its end, and a resizable preview panel beside it. The conversation
 * does not remount when the preview opens or closes.
 */
export function ChatConversationArea({
  topBar,
  chatPaneRef,
  composerBlock,
  isRestoring,
  ...messages
}: ChatConversationAreaProps) {
  const { previewTabs, activePreviewFile, previewRefreshTrigger } = useFilePreviewState();
  const isAsking = useIsAsking();
  const hasPreview = previewTabs.length > 0;
  return (
    <Group id="chat-preview-group" className="chat-split">
      <Panel id="chat" defaultSize={hasPreview ? '55%' : '100%'} minSize="30%">
        <div className="chat-column">
          {topBar}
          <div className="relative min-h-0 flex-1">
            <div ref={chatPaneRef} className="chat-pane">
              {isRestoring ? <ChatSkeleton /> : <ConversationMessages {...messages} />}
            </div>
            <div ref={measured} className="chat-composer">
              {composerBlock}
            </div>
          </div>
        </div>
      </Panel>
      {hasPreview && (
        <>
          <SplitEdge />
          <PreviewPanel>
            <FilePreviewPanel
              tabs={previewTabs}
              activeFilePath={activePreviewFile}
              onSelectTab={openFilePreview}
              onCloseTab={closeFilePreview}
              onCloseAll={closeAllFilePreview}
              refreshTrigger={previewRefreshTrigger}
              isConversationNeeded={isAsking}
            />
          </PreviewPanel>
        </>
      )}
    </Group>
  );
}
