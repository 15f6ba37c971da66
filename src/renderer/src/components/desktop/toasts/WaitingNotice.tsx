import { useEffect, useEffectEvent } from 'react';
import { toast } from 'sonner';

import { useIsAsking } from '../../chat/cards/confirmation/pending-confirmations';
import type { TabId } from '../navigation/tabs';
import { Says } from './Says';

const TEXT = {
  en: { waiting: 'The agent is waiting for your answer', show: 'Show' },
  zh: { waiting: 'Agent 正在等待你的回答', show: '查看' },
};

const say = (name: keyof typeof TEXT.en) => <Says say={(language) => TEXT[language][name]} />;

/** A toast on every other screen while the chat asks something: after a minute the agent goes on without an answer. */
export function WaitingNotice({ view, onShow }: { view: TabId; onShow: () => void }) {
  const isAsking = useIsAsking();
  const isUnseen = isAsking && view !== 'chat';
  const show = useEffectEvent(onShow);
  useEffect(() => {
    if (!isUnseen) return;
    const notice = toast.info(say('waiting'), {
      duration: Infinity,
      action: { label: say('show'), onClick: () => show() },
    });
    return () => void toast.dismiss(notice);
  }, [isUnseen]);
  return null;
}
