/*
 * Draws a round icon button, labelled in the current language, that calls `onStop` on a click and
 * holds no state.
 */
import { Square } from 'lucide-react';

import { useText } from '../../../lib/language';
import { IconButton } from '../../ui/Button';

const TEXT = { en: 'Stop generation', zh: '停止生成' };

export function StopButton({ onStop }: { onStop: () => void }) {
  const label = useText(TEXT);
  return (
    <IconButton label={label} variant="default" className="rounded-full" onClick={onStop}>
      <Square className="size-3 fill-current" />
    </IconButton>
  );
}
