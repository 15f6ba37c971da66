import { Check, LoaderCircle, X } from 'lucide-react';

import type { McpServerInfo } from '../../../../../shared/types/mcp';
import { Badge } from '../../ui/Badge';

export function StatusBadge({ status }: { status: McpServerInfo['status'] }) {
  switch (status) {
    case 'connected':
      return (
        <Badge tone="success">
          <Check aria-hidden />
          已连接
        </Badge>
      );
    case 'connecting':
      return (
        <Badge tone="warning">
          <LoaderCircle className="animate-spin" aria-hidden />
          连接中...
        </Badge>
      );
    case 'error':
      return (
        <Badge tone="destructive">
          <X aria-hidden />
          连接失败
        </Badge>
      );
    case 'disconnected':
      return <Badge>未连接</Badge>;
  }
}
