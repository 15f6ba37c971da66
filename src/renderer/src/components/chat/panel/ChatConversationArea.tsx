import { type ComponentProps, type ReactNode, type Ref, useEffect, useState } from 'react';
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
import { ConversationMessages } from '../messages/ConversationMessages';

interface ChatConversationAreaProps extends ComponentProps<typeof ConversationMessages> {
  topBar: ReactNode;
  /** Fades in when another conversation is opened. */
  chatPaneRef: Ref<HTMLDivElement>;
  composerBlock: ReactNode;
  /** The conversation is still loading; the composer works already. */
  isRestoring: boolean;
}

/** Moves toasts up (CSS variable), so that they do not cover the buttons of the composer. */
function useToastOffset(): void {
  useEffect(() => {
    const { style } = document.documentElement;
    style.setProperty('--toasts-above', '9.5rem');
    return () => void style.removeProperty('--toasts-above');
  }, []);
}

/** Tells the message list how much of its end lies below the composer (CSS variable): queued messages make it tall. */
function followComposerHeight(composer: HTMLElement): () => void {
  const observer = new ResizeObserver(() =>
    composer.parentElement?.style.setProperty('--composer-height', `${composer.offsetHeight}px`),
  );
  observer.observe(composer);
  return () => observer.disconnect();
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
  const hasPreview = previewTabs.length > 0;
  useToastOffset();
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
            />
          </PreviewPanel>
        </>
      )}
    </Group>
  );
}
