import { Square } from 'lucide-react';

import { useLanguage } from '../../../lib/language';
import { IconButton } from '../../ui/Button';

const TEXT = { en: 'Stop generation', zh: '停止生成' };

export function StopButton({ onStop }: { onStop: () => void }) {
  const language = useLanguage();
  return (
    <IconButton label={TEXT[language]} variant="default" className="rounded-full" onClick={onStop}>
      <Square className="size-3 fill-current" />
    </IconButton>
  );
}
