import { type FocusEvent, type FormEvent, useEffect, useRef, useState } from 'react';

import { findPopoverPosition, type PopoverPosition } from '../popovers/popover-position';
import { findSkillChips, findToolChips, type SkillChip, type ToolChip } from './chips';
import { eraseEditor } from './edit-commands';
import { isEditorEmpty } from './extract-editor-content';
import { findTrigger, getTextBeforeCursor, type Trigger } from './find-trigger';

export interface ChipListeners {
  /** Called with all skill chips of the text after every change of it. */
  onSkillsChange?: (skills: SkillChip[]) => void;
  onToolsChange?: (tools: ToolChip[]) => void;
}

interface OpenPopover extends Trigger {
  position: PopoverPosition;
  /** The skills that have a chip already. */
  selectedIds: string[];
}

/** What somebody has begun to write waits here while they look something up in another view. */
let unsent: ChildNode[] = [];

/**
 * The text lives in the editor alone. What the screen has to know of it is read again after every change, also after
 * undo and redo; so no change can be missed, whoever made it.
 */
export function useChatEditor({ onSkillsChange, onToolsChange }: ChipListeners) {
  const containerRef = useRef<HTMLDivElement>(null);
  const editorRef = useRef<HTMLDivElement>(null);
  const [isEmpty, setIsEmpty] = useState(unsent.length === 0);
  const [popover, setPopover] = useState<OpenPopover | null>(null);

  const readEditor = () => {
    const [container, editor] = [containerRef.current, editorRef.current];
    if (!container || !editor) return;
    setIsEmpty(isEditorEmpty(editor));
    const skills = findSkillChips(editor);
    onSkillsChange?.(skills);
    onToolsChange?.(findToolChips(editor));
    const trigger = findTrigger(getTextBeforeCursor(editor));
    const selectedIds = skills.map(({ id }) => id);
    setPopover(trigger && { ...trigger, position: findPopoverPosition(container), selectedIds });
  };

  const handleChange = (inputType = '') => {
    const editor = editorRef.current;
    // Blanks alone are no beginning. Undo may pass through them: taking them away would end it there.
    const isUndo = inputType.startsWith('history');
    if (editor && !isUndo && isEditorEmpty(editor) && holdsBlanks(editor)) eraseEditor(editor);
    readEditor();
  };
  const handleInput = ({ nativeEvent }: FormEvent) => {
    const { isComposing, inputType } = nativeEvent as InputEvent;
    // The letters of a word that is still being composed are no query, and must not be touched.
    if (isComposing) setIsEmpty(isEditorEmpty(editorRef.current));
    else handleChange(inputType);
  };

  // A field elsewhere takes the browser's only selection away; back here it would begin at the first letter. A range
  // would not do: it forgets its place when the whole composer changes its own.
  const lastCaret = useRef<StaticRange | null>(null);
  const handleBlur = ({ currentTarget }: FocusEvent) => {
    const selection = getSelection();
    const isInside = selection?.rangeCount && currentTarget.contains(selection.anchorNode);
    if (isInside) lastCaret.current = new StaticRange(selection.getRangeAt(0));
  };
  const handleFocus = ({ currentTarget }: FocusEvent) => {
    if (lastCaret.current) restoreCaret(currentTarget, lastCaret.current);
  };

  useEffect(() => {
    const editor = editorRef.current;
    if (!editor) return;
    editor.append(...unsent);
    editor.addEventListener('beforeinput', keepPlain);
    return () => {
      unsent = isEditorEmpty(editor) ? [] : [...editor.childNodes];
      editor.removeEventListener('beforeinput', keepPlain);
    };
  }, []);

  const isOpen = popover !== null;
  useEffect(() => {
    const container = containerRef.current;
    if (!isOpen || !container) return;
    // The lines break elsewhere when the window or the column grows narrower.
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
    /** Changes the text through one of the editing commands. */
    change: (edit: (editor: HTMLElement) => void) => {
      if (!editorRef.current) return;
      edit(editorRef.current);
      handleChange();
    },
    editorProps: {
      onInput: handleInput,
      onCompositionEnd: () => handleChange(),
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

/** More than the one line break that the browser leaves behind. */
const holdsBlanks = (editor: Element): boolean => editor.textContent !== '' || editor.childNodes.length > 1;

/** There are keys for bold and italics, and no message has any. A message does not begin with a blank either. */
function keepPlain(event: InputEvent): void {
  const isBlank =
    /^insert(LineBreak|Paragraph)$/.test(event.inputType) ||
    (event.inputType === 'insertText' && !event.data?.trim());
  const isUnwanted =
    event.inputType.startsWith('format') || (isBlank && isEditorEmpty(event.currentTarget as Element));
  if (isUnwanted) event.preventDefault();
}
