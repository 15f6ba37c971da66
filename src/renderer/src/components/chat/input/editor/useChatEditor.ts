import { type ClipboardEvent, type FocusEvent, type FormEvent, useEffect, useRef, useState } from 'react';

import { followEditor, hasDraft } from '../draft';
import { findPopoverPosition, type PopoverPosition } from '../popovers/popover-position';
import { findSkillChips } from './chips';
import { composeBehindChip } from './compose-behind-chip';
import { eraseEditor } from './edit-commands';
import { isEditorEmpty } from './extract-editor-content';
import { findTrigger, getTextBeforeCursor, type Trigger } from './find-trigger';
import { withoutMarks } from './invisible-marks';

interface OpenPopover extends Trigger {
  position: PopoverPosition;
  /** The skills that have a chip already. */
  selectedIds: string[];
}

/**
 * State of the contentEditable editor. The text lives only in the DOM; everything derived from it is read again after
 * every change, also after undo and redo, so that no change is missed.
 */
export function useChatEditor() {
  const containerRef = useRef<HTMLDivElement>(null);
  const editorRef = useRef<HTMLDivElement>(null);
  const [isEmpty, setIsEmpty] = useState(() => !hasDraft());
  const [popover, setPopover] = useState<OpenPopover | null>(null);

  const readEditor = () => {
    const [container, editor] = [containerRef.current, editorRef.current];
    if (!container || !editor) return;
    setIsEmpty(isEditorEmpty(editor));
    const trigger = findTrigger(getTextBeforeCursor(editor));
    const selectedIds = findSkillChips(editor).map(({ id }) => id);
    setPopover(trigger && { ...trigger, position: findPopoverPosition(container), selectedIds });
  };

  const handleChange = (inputType = '') => {
    const editor = editorRef.current;
    // Clears an editor that holds only whitespace, but not during undo: an edit would cut off the undo history there.
    const isUndo = inputType.startsWith('history');
    if (editor && !isUndo && isEditorEmpty(editor) && holdsBlanks(editor)) eraseEditor(editor);
    readEditor();
  };
  const handleInput = ({ nativeEvent }: FormEvent) => {
    const { isComposing, inputType } = nativeEvent as InputEvent;
    // During an IME composition the text is no query yet and must not be edited.
    if (isComposing) setIsEmpty(isEditorEmpty(editorRef.current));
    else handleChange(inputType);
  };

  // Saves the caret on blur and restores it on focus, because another field takes over the browser's only selection.
  // It is a StaticRange, because a live Range loses its position when the composer is moved in the DOM.
  const lastCaret = useRef<StaticRange | null>(null);
  const handleBlur = ({ currentTarget }: FocusEvent) => {
    const selection = getSelection();
    const isInside = selection?.rangeCount && currentTarget.contains(selection.anchorNode);
    if (isInside) lastCaret.current = new StaticRange(selection.getRangeAt(0));
  };
  const handleFocus = ({ currentTarget }: FocusEvent) => {
    if (lastCaret.current) restoreCaret(currentTarget, lastCaret.current);
  };

  /** Copies what one sees: a text that was pasted as one long line is one line again. */
  const handleCopy = (event: ClipboardEvent) => {
    const copied = getSelection()?.toString() ?? '';
    const text = withoutMarks(copied);
    if (text === copied) return;
    event.preventDefault();
    event.clipboardData.setData('text/plain', text);
    if (event.type === 'cut') document.execCommand('delete');
  };

  const draft = useRef<ReturnType<typeof followEditor>>(null);
  useEffect(() => {
    const editor = editorRef.current;
    if (!editor) return;
    const following = followEditor(editor);
    draft.current = following;
    const listening = new AbortController();
    editor.addEventListener('beforeinput', blockUnwantedInput, listening);
    editor.addEventListener('keydown', composeBehindChip, listening);
    return () => {
      following.stop();
      listening.abort();
    };
  }, []);

  const isOpen = popover !== null;
  useEffect(() => {
    const container = containerRef.current;
    if (!isOpen || !container) return;
    // Repositions the popover on resize, because lines then wrap differently.
    const observer = new ResizeObserver(() =>
      setPopover((open) => open && { ...open, position: findPopoverPosition(container) }),
    );
    observer.observe(container);
    return () => observer.disconnect();
  }, [isOpen]);

  return {
    containerRef,
    editorRef,
    isEmpty,
    popover,
    closePopover: () => setPopover(null),
    /** Keeps the text as a draft until the message has been sent. */
    holdDraft: (sent: Promise<unknown>) => draft.current?.hold(sent),
    /** Runs an edit command, then updates the state. */
    change: (edit: (editor: HTMLElement) => void) => {
      if (!editorRef.current) return;
      edit(editorRef.current);
      handleChange();
    },
    editorProps: {
      onInput: handleInput,
      onCompositionEnd: () => handleChange(),
      onCopy: handleCopy,
      onCut: handleCopy,
      onBlur: handleBlur,
      onFocus: handleFocus,
    },
  };
}

function restoreCaret(
  editor: Element,
  { startContainer, startOffset, endContainer, endOffset }: StaticRange,
): void {
  const isThere = (node: Node, offset: number) =>
    editor.contains(node) && offset <= (node instanceof Text ? node.length : node.childNodes.length);
  if (!isThere(startContainer, startOffset) || !isThere(endContainer, endOffset)) return;
  getSelection()?.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);
}

/** True for more than the single <br> that the browser leaves in an empty editor. */
const holdsBlanks = (editor: Element): boolean => editor.textContent !== '' || editor.childNodes.length > 1;

/**
 * Blocks formatting shortcuts such as bold and italic, because messages are plain text, and whitespace at the start.
 */
function blockUnwantedInput(event: InputEvent): void {
  const isBlank =
    /^insert(LineBreak|Paragraph)$/.test(event.inputType) ||
    (event.inputType === 'insertText' && !event.data?.trim());
  const isUnwanted =
    event.inputType.startsWith('format') || (isBlank && isEditorEmpty(event.currentTarget as Element));
  if (isUnwanted) event.preventDefault();
}
