/*
 * Shows the state of an MCP server as a coloured badge with a translated word, and with an icon
 * unless the server is disconnected.
 */
import { Check, LoaderCircle, X } from 'lucide-react';

import type { McpServerInfo } from '../../../../../shared/types/mcp';
import { useText } from '../../../lib/language';
import { Badge } from '../../ui/Badge';

const TEXT = {
  en: {
    connected: 'Connected',
    connecting: 'Connecting...',
    error: 'Connection failed',
    disconnected: 'Disconnected',
  },
  zh: {
    connected: '已连接',
    connecting: '连接中...',
    error: '连接失败',
    disconnected: '未连接',
  },
};

export function StatusBadge({ status }: { status: McpServerInfo['status'] }) {
  // Looked up by the status itself, so the keys of both languages must be the status values.
  const text = useText(TEXT)[status];
  // There is no default: a status added to the type needs a text above and a case here, or no
  // badge is drawn.
  switch (status) {
    case 'connected':
      return (
        <Badge tone="success">
          <Check aria-hidden />
          {text}
        </Badge>
      );
    case 'connecting':
      return (
        <Badge tone="warning">
          <LoaderCircle className="animate-spin" aria-hidden />
          {text}
        </Badge>
      );
    case 'error':
      return (
        <Badge tone="destructive">
          <X aria-hidden />
          {text}
        </Badge>
      );
    case 'disconnected':
      return <Badge>{text}</Badge>;
  }
}
