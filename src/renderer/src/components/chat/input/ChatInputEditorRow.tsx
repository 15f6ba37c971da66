/*
 * Lays out the text field of the composer with its placeholder, the queue counter and one round
 * button. The text itself stays in the DOM: the parent reads and changes it through editorRef and
 * reports back with isEmpty, which decides on the placeholder and the button. The events of the
 * editor are passed straight through to the parent.
 */
import './editor/chips.css';
import { ArrowUp } from 'lucide-react';
import type { ComponentProps, MouseEvent, RefObject } from 'react';

import { useText } from '../../../lib/language';
import { Badge } from '../../ui/Badge';
import { IconButton } from '../../ui/Button';
import { StopButton } from './StopButton';

const TEXT = {
  en: {
    message: 'Message',
    placeholder: 'Type a message... / skill  @ reference file/tool  Shift+Enter for newline',
    sendTitle: 'Send message',
    queueTitle: 'Queue message',
    queuedTitle: 'Queued messages',
  },
  zh: {
    message: '消息',
    placeholder: '输入消息... / 技能  @ 引用文件/工具  Shift+Enter 换行',
    sendTitle: '发送消息',
    queueTitle: '加入队列',
    queuedTitle: '待发送消息',
  },
};

/**
 * onMouseDown is left out on purpose of the type: the events are spread after placeCaretBesideChip
 * and would replace it.
 */
interface ChatInputEditorRowProps extends Pick<
  ComponentProps<'div'>,
  'onInput' | 'onKeyDown' | 'onPaste' | 'onCopy' | 'onCut' | 'onCompositionEnd' | 'onFocus' | 'onBlur'
> {
  editorRef: RefObject<HTMLDivElement | null>;
  isEmpty: boolean;
  isGenerating: boolean;
  /** What is written is sent at once, though an answer is being generated. */
  isAnswer: boolean;
  /**
   * Matters only while the editor is empty: it then brings up the stop button, as generating does.
   */
  isCompacting: boolean;
  queuedCount: number;
  onSend: () => void;
  onStop: () => void;
}

/** The contentEditable editor and the send button. React never renders the editor's content: the browser owns it. */
export function ChatInputEditorRow({
  editorRef,
  isEmpty,
  isGenerating,
  isAnswer,
  isCompacting,
  queuedCount,
  onSend,
  onStop,
  ...events
}: ChatInputEditorRowProps) {
  const text = useText(TEXT);
  // While an answer is generated, typed text gives "Queue message" in the secondary style; with
  // isAnswer it stays "Send message" in the default style.
  const isQueued = isGenerating && !isAnswer;
  // Stop and send share one place. With an empty editor there is nothing to send, so the button
  // stops the running work; as soon as something is typed it turns into the send button.
  return (
    <div className="flex items-end gap-2 px-3">
      <div className="relative min-w-0 flex-1">
        {isEmpty && (
          <div
            aria-hidden
            className="pointer-events-none absolute inset-x-0 top-2.5 line-clamp-1 text-read whitespace-pre-wrap text-faint select-none"
          >
            {text.placeholder}
          </div>
        )}
        <div
          ref={editorRef}
          role="textbox"
          dir="auto"
          aria-multiline
          aria-label={text.message}
          aria-placeholder={text.placeholder}
          contentEditable
          className="relative max-h-[min(15rem,50cqh-6rem)] min-h-11 overflow-y-auto py-2.5 text-read leading-normal wrap-anywhere whitespace-pre-wrap outline-none"
          onMouseDown={placeCaretBesideChip}
          {...events}
        />
      </div>
      {/* Without the focus: in a low window it would unfold the toolbar, and the pressed button would move away. */}
      <div className="flex items-center gap-2 py-1.5" onMouseDown={(event) => event.preventDefault()}>
        {queuedCount > 0 && (
          <Badge tone="primary" data-tip={text.queuedTitle} className="tabular-nums">
            {queuedCount}
          </Badge>
        )}
        {(isGenerating || isCompacting) && isEmpty ? (
          <StopButton onStop={onStop} />
        ) : (
          <IconButton
            label={isQueued ? text.queueTitle : text.sendTitle}
            variant={isEmpty || isQueued ? 'secondary' : 'default'}
            className="rounded-full"
            disabled={isEmpty}
            onClick={onSend}
          >
            <ArrowUp className="size-4.5" />
          </IconButton>
        )}
      </div>
    </div>
  );
}

/** Puts the caret next to a clicked chip, because a chip itself is not editable. */
function placeCaretBesideChip(event: MouseEvent<HTMLElement>): void {
  // The click may hit an element inside the chip, hence closest.
  const chip = (event.target as Element).closest('.chat-chip');
  // With Shift the browser extends the selection, and other buttons keep their usual behaviour.
  if (!chip || event.shiftKey || event.button !== 0) return;
  // Keeps the browser from setting its own caret, which also suppresses the focus, so the next
  // line sets it. ChatInputFrame ignores the event once it is prevented.
  event.preventDefault();
  event.currentTarget.focus();
  const { left, right } = chip.getBoundingClientRect();
  const range = document.createRange();
  // The range now lies in the chip's parent, with one end before the chip and one after it.
  range.selectNode(chip);
  // True collapses to the start. For a chip from 100 to 160 the middle is 130: a click at 120 puts
  // the caret before it, one at 130 or 150 after it.
  range.collapse(event.clientX < (left + right) / 2);
  // Both ends at the same point make a caret instead of a selection.
  getSelection()?.setBaseAndExtent(
    range.startContainer,
    range.startOffset,
    range.startContainer,
    range.startOffset,
  );
}
