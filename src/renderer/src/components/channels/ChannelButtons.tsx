import { Play, RotateCw, Square } from 'lucide-react';
import type { ReactNode } from 'react';

import type { ChannelStatus } from '../../../../shared/types/im-channels';
import { Button, type ButtonProps } from '../ui/Button';
import type { ChannelText } from './channel-texts';
import type { BusyAction, useChannelActions } from './useChannelActions';

interface ChannelButtonsProps {
  channel: ReturnType<typeof useChannelActions>;
  state: ChannelStatus['state'] | undefined;
  text: ChannelText;
}

/**
 * The actions of a card. Which of start, stop and restart are shown depends on the state of the bot. They stand at the
 * left, because toasts cover the right side.
 */
export function ChannelButtons({ channel, state, text }: ChannelButtonsProps) {
  const { busy } = channel;
  const isRunning = state === 'connected' || state === 'connecting';

  const button = (
    action: 'test' | 'start' | 'stop' | 'restart',
    doing: BusyAction,
    { icon, variant = 'outline' }: { icon?: ReactNode; variant?: ButtonProps['variant'] } = {},
  ) => (
    <Button
      size="sm"
      variant={variant}
      busy={busy === doing}
      disabled={busy !== undefined}
      onClick={() => void channel[action]()}
    >
      {busy !== doing && icon}
      {busy === doing ? text[doing] : text[action]}
    </Button>
  );

  return (
    <div className="flex flex-wrap items-center gap-2 border-t pt-4">
      <Button size="sm" busy={busy === 'saving'} onClick={() => void channel.save()}>
        {busy === 'saving' ? text.saving : text.save}
      </Button>
      {button('test', 'testing')}
      {/* After an error a bot goes on trying, until it is stopped. */}
      {(isRunning || state === 'error') && button('stop', 'stopping', { icon: <Square /> })}
      {isRunning
        ? button('restart', 'restarting', { icon: <RotateCw /> })
        : button('start', 'starting', { icon: <Play />, variant: 'secondary' })}
      {channel.isEmptied ? (
        <span className="text-xs text-warning">{text.saveDeletes}</span>
      ) : (
        channel.isUnsaved && <span className="text-xs text-muted-foreground">{text.unsaved}</span>
      )}
    </div>
  );
}
