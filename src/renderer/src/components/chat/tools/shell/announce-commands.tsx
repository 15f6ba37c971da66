import { toast } from 'sonner';

import { shorten } from '../../../../../../shared/cut-text';
import { Says } from '../../../desktop/toasts/Says';

const MAX_COMMAND_CHARS = 80;

const en = {
  completed: 'A command in the background has finished',
  failed: 'A command in the background has failed',
  ended: 'A program in the background has ended',
  close: 'Close',
};
const zh: typeof en = {
  completed: '后台命令已完成',
  failed: '后台命令失败',
  ended: '后台程序已结束',
  close: '关闭',
};
const TEXT = { en, zh };

const say = (name: keyof typeof en) => <Says say={(language) => TEXT[language][name]} />;

/**
 * Shows a toast when a command has ended in the background. It stays until it is closed: who waits for a long task does
 * not look at the window all the time. Returns the unsubscribe function.
 */
export const announceCommands = (): (() => void) =>
  window.internal.onCommandEnded(({ command, outcome }) => {
    const show = { completed: toast.success, failed: toast.error, ended: toast.info }[outcome];
    const [firstLine = ''] = command.trim().split('\n');
    show(say(outcome), {
      description: shorten(firstLine, MAX_COMMAND_CHARS),
      duration: Infinity,
      action: { label: say('close'), onClick: () => {} },
    });
  });
