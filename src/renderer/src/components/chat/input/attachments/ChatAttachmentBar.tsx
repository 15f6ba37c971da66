/*
 * Lays out a button for adding context, followed by one badge for each attachment. The list
 * belongs to the parent: the bar reports a removal by id and a click with the whole attachment,
 * then draws what it is given next.
 */
import { AtSign } from 'lucide-react';

import { useText } from '../../../../lib/language';
import { Button } from '../../../ui/Button';
import { Badge } from './Badge';
import type { ChatAttachment } from './create-attachment';
import { FileTypeIcon } from './FileTypeIcon';
import { ImageThumbnail } from './ImageThumbnail';

const TEXT = {
  en: { addContext: 'Add context', tip: 'Add reference file' },
  zh: { addContext: '添加上下文', tip: '添加参考文件' },
};

interface ChatAttachmentBarProps {
  attachments: ChatAttachment[];
  onAddContext: () => void;
  onRemoveAttachment: (id: string) => void;
  /**
   * When left out, the badges get no click handler at all, rather than one that does nothing.
   */
  onFileClick?: (attachment: ChatAttachment) => void;
}

/**
 * The add button shows its words only while the list is empty and shrinks to its icon afterwards,
 * which is why it carries an `aria-label` too. Badges show name and extension apart, as `cat` and
 * `.jpg`, with the path as tooltip; images also get a thumbnail.
 */
export function ChatAttachmentBar({
  attachments,
  onAddContext,
  onRemoveAttachment,
  onFileClick,
}: ChatAttachmentBarProps) {
  const text = useText(TEXT);
  return (
    <div className="composer-extra flex max-h-24 flex-wrap items-center gap-1.5 overflow-y-auto px-2 pt-2">
      <Button
        variant="ghost"
        size="sm"
        className="h-6 gap-1 rounded-sm px-1.5 text-xs"
        aria-label={text.addContext}
        data-tip={text.tip}
        onClick={onAddContext}
      >
        <AtSign />
        {attachments.length === 0 && text.addContext}
      </Button>
      {attachments.map((attachment) => (
        <Badge
          key={attachment.id}
          icon={<FileTypeIcon type={attachment.type} />}
          title={attachment.path}
          onRemove={() => onRemoveAttachment(attachment.id)}
          onClick={onFileClick && (() => onFileClick(attachment))}
        >
          <span className="truncate">{attachment.name}</span>
          {attachment.extension && (
            <span className="-ml-1 font-mono text-2xs text-faint">.{attachment.extension}</span>
          )}
          {attachment.type === 'image' && <ImageThumbnail fullPath={attachment.fullPath} />}
        </Badge>
      ))}
    </div>
  );
}
