import {
  type ClipboardEvent,
  type KeyboardEvent,
  type Ref,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useRef,
} from 'react';

import type { ChatStatus, ToolCatalogEntry } from '../../../../../shared/types/chat';
import type { NoteSearchResult } from '../../../../../shared/types/notes';
import type { SkillListItem } from '../../../../../shared/types/skills';
import { isComposing } from '../../../lib/composing';
import { ChatAttachmentBar } from './attachments/ChatAttachmentBar';
import type { ChatAttachment } from './attachments/create-attachment';
import { ChatInputEditorRow } from './ChatInputEditorRow';
import { ChatInputFrame } from './ChatInputFrame';
import {
  createDocRefChip,
  createSkillChip,
  createToolChip,
  findChips,
  NON_BREAKING_SPACE,
  type SkillChip,
  type ToolChip,
} from './editor/chips';
import {
  endOf,
  eraseEditor,
  insertChip,
  insertPlainText,
  removeChip,
  removeRange,
  select,
} from './editor/edit-commands';
import { extractEditorContent } from './editor/extract-editor-content';
import { findTrigger, findTriggerRange, getTextBeforeCursor } from './editor/find-trigger';
import { useChatEditor } from './editor/useChatEditor';
import { explainNoFile, findFilesOnDisk, getFilePaths, hasFiles } from './get-file-paths';
import { keepEditorFocus } from './keep-editor-focus';
import { MentionPopover } from './popovers/MentionPopover';
import { SkillPopover } from './popovers/SkillPopover';
import { scrollMessagesByKey } from './scroll-messages-by-key';
import { ChatInputToolbar, type ChatInputToolbarProps } from './toolbar/ChatInputToolbar';
import { useToolCatalog } from './use-skill-and-tool-lists';

/** Imperative handle of the composer, for chips and text that come from outside the editor. */
export interface ChatInputHandle {
  /** Adds a chip at the end of the text, unless the skill has one. */
  insertSkill: (skill: SkillChip) => void;
  removeSkill: (id: string) => void;
  getSelectedSkillIds: () => string[];
  insertTool: (tool: ToolChip) => void;
  removeTool: (name: string) => void;
  /** Adds to the end of the text. */
  insertText: (text: string) => void;
  /** Types an "@" at the end of the text, which opens the list of notes and tools. */
  triggerMention: () => void;
  focus: () => void;
}

export interface ChatInputProps extends Omit<ChatInputToolbarProps, 'isGenerating' | 'onCompact'> {
  ref?: Ref<ChatInputHandle>;
  status: ChatStatus;
  /** The agent waits for what is written: it is sent at once. */
  isAnswer?: boolean;
  attachments: ChatAttachment[];
  queuedCount?: number;
  /** Resolves when the message has been sent, or could not be. The editor is cleared at once; the draft is kept until then. */
  onSend: (text: string, skills: SkillChip[], tools: ToolChip[]) => Promise<void>;
  onStop: () => void;
  onCompactStart: (instructions?: string) => void | Promise<void>;
  /** A note was mentioned in the text. */
  onAttachFile: (note: NoteSearchResult) => void;
  onRemoveAttachment: (id: string) => void;
  onDropFiles: (paths: string[]) => void;
  onFileClick?: (attachment: ChatAttachment) => void;
}

/**
 * The composer: an editor with chips, the attachments, and the toolbar for the next message. The text lives only in
 * the editor, which saves it as a draft.
 */
export function ChatInput({
  ref,
  status,
  isAnswer = false,
  attachments,
  queuedCount = 0,
  onSend,
  onStop,
  onCompactStart,
  onAttachFile,
  onRemoveAttachment,
  onDropFiles,
  onFileClick,
  ...toolbar
}: ChatInputProps) {
  const { containerRef, editorRef, editorProps, isEmpty, popover, closePopover, change, holdDraft } =
    useChatEditor();
  const isOwnTrigger = useRef(false);
  useEffect(() => {
    if (!popover) isOwnTrigger.current = false;
  }, [popover]);
  const tools = useToolCatalog() ?? [];
  const isGenerating = status === 'submitted' || status === 'streaming';
  const focus = () => editorRef.current?.focus();

  const chipsOf = (selector: string) => (editorRef.current ? findChips(editorRef.current, selector) : []);
  const findSkill = (id: string) => chipsOf('[data-skill-id]').find(({ dataset }) => dataset.skillId === id);
  const findTool = (name: string) =>
    chipsOf('[data-tool-name]').find(({ dataset }) => dataset.toolName === name);

  const attachMentionedNotes = useEffectEvent(() => {
    for (const { dataset } of chipsOf('[data-doc-ref]')) {
      onAttachFile({ path: dataset.docRef ?? '', name: dataset.docName ?? '', snippet: '' });
    }
  });
  useEffect(() => {
    attachMentionedNotes(); // a restored draft may mention notes
    // Autofocus, unless another field has the focus. One in a closing popover ([data-state=closed]) does not count.
    const field = document.activeElement?.closest('input, textarea, [contenteditable]');
    const editor = editorRef.current;
    if (!editor) return;
    if (!field || field.closest('[data-state=closed]')) select(editor, endOf(editor));
    return keepEditorFocus(editor);
  }, [editorRef]);

  const append = (chip: HTMLElement) =>
    change((editor) => insertChip(editor, chip, NON_BREAKING_SPACE, endOf(editor)));
  const remove = (chip: HTMLElement | undefined) => {
    if (chip) change((editor) => removeChip(editor, chip));
  };
  /** Replaces the trigger ("/…" or "@…") before the caret with a chip; false when the trigger is no longer there. */
  const replaceTrigger = (chip: HTMLElement, spacer = NON_BREAKING_SPACE): boolean => {
    const range = popover && editorRef.current && findTriggerRange(editorRef.current, popover);
    if (range) change((editor) => insertChip(editor, chip, spacer, range));
    return Boolean(range);
  };

  const insertText = (text: string) =>
    change((editor) => {
      select(editor, endOf(editor));
      insertPlainText(editor, text);
    });
  const triggerMention = () => {
    isOwnTrigger.current = true;
    change((editor) => {
      select(editor, endOf(editor));
      // Within a word an "@" triggers nothing, so a blank goes before it.
      insertPlainText(editor, findTrigger(`${getTextBeforeCursor(editor)}@`) ? '@' : ' @');
    });
  };
  /** Removes the "@" again when the person, who has not typed it, chooses nothing. */
  const cancelMention = () => {
    const editor = editorRef.current;
    const canRemove = isOwnTrigger.current && popover?.query === '' && document.activeElement === editor;
    const range = canRemove && editor && findTriggerRange(editor, popover);
    if (range) change(() => removeRange(editor, range));
    closePopover();
  };

  useImperativeHandle(ref, () => ({
    insertSkill: (skill) => {
      if (!findSkill(skill.id)) append(createSkillChip(skill));
    },
    removeSkill: (id) => remove(findSkill(id)),
    getSelectedSkillIds: () => chipsOf('[data-skill-id]').map(({ dataset }) => dataset.skillId ?? ''),
    insertTool: (tool) => {
      if (!findTool(tool.name)) append(createToolChip(tool));
    },
    removeTool: (name) => remove(findTool(name)),
    insertText,
    triggerMention,
    focus,
  }));

  const chooseSkill = (skill: SkillListItem) => {
    replaceTrigger(createSkillChip(skill));
    closePopover();
    focus();
  };
  const chooseTool = (tool: ToolCatalogEntry) => {
    if (findTool(tool.name) || !replaceTrigger(createToolChip(tool))) return;
    closePopover();
    focus();
  };
  const chooseNote = (note: NoteSearchResult) => {
    const isMentioned = chipsOf('[data-doc-ref]').some(({ dataset }) => dataset.docRef === note.path);
    if (!isMentioned) replaceTrigger(createDocRefChip(note), ' ');
    onAttachFile(note);
    closePopover();
    focus();
  };

  const compact = (instructions?: string) => {
    if (!toolbar.isCompacting && !isGenerating) void onCompactStart(instructions);
  };
  const send = () => {
    const { text, skills, tools: chosen } = extractEditorContent(editorRef.current);
    if (!text) return;
    holdDraft(onSend(text, skills, chosen));
    change(eraseEditor);
  };
  const handleKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    // A popover with entries has taken the key already, and keys of an IME composition belong to the input method.
    if (event.defaultPrevented || isComposing(event)) return;
    if (scrollMessagesByKey(event.currentTarget, event.nativeEvent)) return event.preventDefault();
    if (event.key !== 'Enter' || event.shiftKey) return;
    event.preventDefault();
    const command = editorRef.current?.textContent.trim() ?? '';
    if (command !== '/compact' && !command.startsWith('/compact ')) return send();
    change(eraseEditor);
    compact(command.slice('/compact'.length).trim() || undefined);
  };
  const handlePaste = async (event: ClipboardEvent) => {
    event.preventDefault();
    const files = findFilesOnDisk(event.clipboardData);
    const text = event.clipboardData.getData('text/plain');
    // Pasted text is inserted synchronously, so that typing on or sending right after the paste is safe.
    const paths = files.length > 0 ? await getFilePaths(files) : [];
    if (paths.length > 0) return onDropFiles(paths);
    if (text) change((editor) => insertPlainText(editor, text));
    else if (hasFiles(event.clipboardData)) explainNoFile();
  };

  /** Returns the focus to the editor after an action. */
  const thenFocus =
    <Args extends unknown[]>(act: (...args: Args) => void) =>
    (...args: Args) => {
      act(...args);
      focus();
    };

  return (
    <div ref={containerRef} className="relative">
      {popover?.kind === 'mention' && (
        <MentionPopover
          {...popover}
          tools={tools}
          onSelect={chooseNote}
          onToolSelect={chooseTool}
          onClose={cancelMention}
        />
      )}
      {popover?.kind === 'skill' && (
        <SkillPopover {...popover} onSelect={chooseSkill} onClose={closePopover} />
      )}
      <ChatInputFrame
        onDropFiles={thenFocus(onDropFiles)}
        onFocusText={focus}
        isEmpty={isEmpty && attachments.length === 0}
      >
        <ChatAttachmentBar
          attachments={attachments}
          onAddContext={triggerMention}
          onRemoveAttachment={onRemoveAttachment}
          onFileClick={onFileClick}
        />
        <ChatInputEditorRow
          editorRef={editorRef}
          isEmpty={isEmpty}
          isGenerating={isGenerating}
          isAnswer={isAnswer}
          isCompacting={toolbar.isCompacting}
          queuedCount={queuedCount}
          onSend={send}
          onStop={thenFocus(onStop)}
          onKeyDown={handleKeyDown}
          onPaste={(event) => void handlePaste(event)}
          {...editorProps}
        />
        <ChatInputToolbar
          {...toolbar}
          isGenerating={isGenerating}
          onCompact={compact}
          onSelectModel={thenFocus(toolbar.onSelectModel)}
          onSelectSkill={thenFocus(toolbar.onSelectSkill)}
          onSelectTool={thenFocus(toolbar.onSelectTool)}
        />
      </ChatInputFrame>
    </div>
  );
}
