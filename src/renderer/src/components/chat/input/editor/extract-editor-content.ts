import {
  ANY_CHIP,
  NON_BREAKING_SPACE,
  readSkillChip,
  readToolChip,
  type SkillChip,
  type ToolChip,
} from './chips';
import { withoutMarks } from './invisible-marks';

export interface EditorContent {
  text: string;
  skills: SkillChip[];
  tools: ToolChip[];
}

/**
 * Reads the message from the editor, with its line breaks and indentation; only its ends are trimmed. innerText would
 * not do: it has a tool's label instead of its name.
 */
export function extractEditorContent(editor: Node | null): EditorContent {
  let text = '';
  const skills: SkillChip[] = [];
  const tools: ToolChip[] = [];

  const startLine = () => {
    if (text && !text.endsWith('\n')) text += '\n';
  };
  /** A chip is followed by a blank, unless the text goes on with one. */
  const addChip = (name: string, { nextSibling }: Node) => {
    text += /^\s/.test(withoutMarks(nextSibling?.textContent ?? '')) ? name : `${name} `;
  };
  const walk = (node: Node): void => {
    if (node instanceof Text) text += node.data;
    if (!(node instanceof HTMLElement)) return;
    if (node.dataset.skillId !== undefined) {
      const skill = readSkillChip(node);
      skills.push(skill);
      addChip(`/${skill.name}`, node);
    } else if (node.dataset.toolName !== undefined) {
      const tool = readToolChip(node);
      tools.push(tool);
      addChip(`@${tool.name}`, node);
    } else if (node.tagName === 'BR') {
      text += '\n';
    } else {
      if (node.tagName === 'DIV') startLine();
      node.childNodes.forEach(walk);
      if (node.tagName === 'DIV') startLine();
    }
  };
  editor?.childNodes.forEach(walk);
  return { text: withoutMarks(text).replaceAll(NON_BREAKING_SPACE, ' ').trim(), skills, tools };
}

/** True when nothing would be sent: no chip, and no text but blanks and empty lines. */
export function isEditorEmpty(editor: Element | null): boolean {
  if (!editor) return true;
  if (editor.querySelector(ANY_CHIP)) return false;
  const texts = document.createTreeWalker(editor, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    if (/\S/.test((texts.currentNode as Text).data)) return false;
  }
  return true;
}
