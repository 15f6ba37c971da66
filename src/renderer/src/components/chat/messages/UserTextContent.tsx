import { memo } from 'react';

import { nameOf } from '../../../../../shared/note-tree';
import type { MessagePart } from '../../../../../shared/types/messages';
import { drawSentText } from '../../reading/markdown/inline-text';
import { useSkillNames } from '../input/use-skill-and-tool-lists';

interface UserTextContentProps {
  text: string;
  /** All parts of the message; those of its files tell what it mentions. */
  parts: MessagePart[];
}

/** Text of a user message. Not rendered as Markdown; only highlights and the composer's chips are styled. */
export const UserTextContent = memo(({ text, parts }: UserTextContentProps) => {
  const notes = parts.flatMap((part) =>
    part.type === 'image' && part.path.endsWith('.md') ? nameOf(part.path).slice(0, -'.md'.length) : [],
  );
  const skills = useSkillNames().split('\n').filter(Boolean);
  return (
    <p className="whitespace-pre-wrap [unicode-bidi:plaintext]">{drawSentText(text, { notes, skills })}</p>
  );
});
