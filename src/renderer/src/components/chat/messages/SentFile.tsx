import { nameOf } from '../../../../../shared/note-tree';
import { createAttachment } from '../input/attachments/create-attachment';
import { FileTypeIcon } from '../input/attachments/FileTypeIcon';

/** The name of a file that the person has sent, such as a PDF. */
export const SentFile = ({ path }: { path: string }) => (
  <span className="sent-file" data-tip={path}>
    <FileTypeIcon type={createAttachment(path, '').type} />
    <span className="truncate">{nameOf(path)}</span>
  </span>
);
