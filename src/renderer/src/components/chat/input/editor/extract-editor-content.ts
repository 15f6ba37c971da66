import { ANY_CHIP, readSkillChip, readToolChip, type SkillChip, type ToolChip } from './chips';

export interface EditorContent {
  /** The whole message on one line. */
  text: string;
  skills: SkillChip[];
  tools: ToolChip[];
}

/**
 * Reads the message from the editor. Every line boundary becomes one blank, so that words on two lines never join.
 * innerText would not do: it has a tool's label instead of its name.
 */
export function extractEditorContent(editor: Node | null): EditorContent {
  const pieces: string[] = [];
  const skills: SkillChip[] = [];
  const tools: ToolChip[] = [];

  const walk = (node: Node): void => {
    if (node instanceof Text) pieces.push(node.data);
    if (!(node instanceof HTMLElement)) return;
    if (node.dataset.skillId !== undefined) {
      const skill = readSkillChip(node);
      skills.push(skill);
      pieces.push(`/${skill.name} `);
    } else if (node.dataset.toolName !== undefined) {
      const tool = readToolChip(node);
      tools.push(tool);
      pieces.push(`@${tool.name} `);
    } else if (node.tagName === 'BR') {
      pieces.push('\n');
    } else {
      const edge = node.tagName === 'DIV' ? '\n' : '';
      pieces.push(edge);
      node.childNodes.forEach(walk);
      pieces.push(edge);
    }
  };
  editor?.childNodes.forEach(walk);
  return { text: pieces.join('').replace(/\s+/g, ' ').trim(), skills, tools };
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
