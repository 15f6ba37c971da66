import { nameOf } from '../../../../../shared/note-tree';
import type { MessagePart } from '../../../../../shared/types/messages';
import { createAttachment } from '../input/attachments/create-attachment';
import { FileTypeIcon } from '../input/attachments/FileTypeIcon';

interface SentFileProps {
  path: string;
  /** All parts of the message. */
  parts: MessagePart[];
}

/** The name of a file that the person has sent, such as a PDF. A note that the text mentions is named there already. */
export function SentFile({ path, parts }: SentFileProps) {
  const mention = `@${nameOf(path).replace(/\.md$/, '')}`;
  if (parts.some((part) => part.type === 'text' && part.text.includes(mention))) return null;
  return (
    <span className="sent-file" data-tip={path}>
      <FileTypeIcon type={createAttachment(path, '').type} />
      <span className="truncate">{nameOf(path)}</span>
    </span>
  );
}
