/*
 * Asks whether a conversation may change its project and sends the answer itself. Both buttons
 * lead to respond, which starts the call once and then tells the parent, so the card can vanish
 * before the call has finished. After the answer has arrived, the conversation list is loaded
 * again. Unlike the command card, it has no countdown and does not open again when sending fails.
 */
import { ArrowRight, Check, Folder, FolderInput, Inbox, type LucideIcon, X } from 'lucide-react';
import { useRef } from 'react';

import type { ProjectConfirmRequest } from '../../../../../../shared/types/chat';
import { loadConversations } from '../../../../hooks/chat/useConversationList';
import { useText } from '../../../../lib/language';
import { createLogger } from '../../../../lib/logger';
import { Button } from '../../../ui/Button';
import { AskingConversation } from './AskingConversation';

const log = createLogger('ProjectConfirmCard');

const TEXT = {
  en: {
    title: 'Confirm project change',
    description: 'The assistant wants to update the project context for this conversation.',
    current: 'Current',
    workspace: 'Workspace',
    target: 'Target',
    inbox: 'Inbox',
    reason: 'Reason',
    confirm: 'Apply change',
    reject: 'Cancel',
  },
  zh: {
    title: '确认修改项目',
    description: '助手想要更新当前对话的项目上下文。',
    current: '当前',
    workspace: '工作区',
    target: '目标',
    inbox: '收件箱',
    reason: '原因',
    confirm: '应用修改',
    reject: '取消',
  },
};

interface ProjectConfirmCardProps extends ProjectConfirmRequest {
  /** Called when the card has started to send the answer; the caller need not send it. */
  onRespond: (confirmed: boolean) => void;
}

/** Asks whether the conversation may move to another project. */
export function ProjectConfirmCard({
  callId,
  conversationId,
  project,
  reason,
  onRespond,
}: ProjectConfirmCardProps) {
  const text = useText(TEXT);
  // A ref and not state, because it changes at once: a second click before the next render already
  // finds it true. Nothing sets it back.
  const isAnswered = useRef(false);
  const respond = (confirmed: boolean) => {
    if (isAnswered.current) return;
    isAnswered.current = true;
    // A refusal sends null in place of the project. Consent sends null too when the target is the
    // inbox, so only the second argument tells the two apart.
    window.api
      .projectConfirmResponse(callId, confirmed, confirmed ? project : null)
      .then(loadConversations) // the conversation may have changed its project, which its next message has to name
      .catch((error) => log.warn('An answer about a project did not arrive:', error));
    // Runs without waiting for the call above, so a failed send reaches only the log.
    onRespond(confirmed);
  };
  // A project of null is shown as the inbox, and an empty reason leaves out its whole box.
  return (
    <div className="reading-inset my-3">
      <section className="content-card p-4 text-sm shadow-card" aria-label={text.title}>
        <p role="alert" className="flex items-center gap-2 text-base font-semibold">
          <FolderInput className="text-primary" />
          {text.title}
        </p>
        <AskingConversation conversationId={conversationId} callId={callId} />
        <p className="mt-0.5 text-muted-foreground">{text.description}</p>
        <div className="mt-3 flex items-center gap-3 rounded-md bg-muted px-3 py-2.5">
          <Side icon={Inbox} label={text.current} value={text.workspace} />
          <ArrowRight className="text-faint" />
          <Side icon={Folder} label={text.target} value={project ?? text.inbox} />
        </div>
        {reason && (
          <div className="mt-2 rounded-md border px-3 py-2">
            <p className="text-xs text-faint">{text.reason}</p>
            <p className="break-words whitespace-pre-wrap">{reason}</p>
          </div>
        )}
        <div className="mt-3 flex justify-end gap-2">
          <Button variant="outline" onClick={() => respond(false)}>
            <X />
            {text.reject}
          </Button>
          <Button onClick={() => respond(true)}>
            <Check />
            {text.confirm}
          </Button>
        </div>
      </section>
    </div>
  );
}

/**
 * The icon prop is renamed because JSX takes a lowercase tag for an HTML element. data-tip carries
 * the full value, as the visible line may be cut off.
 */
const Side = ({ icon: Icon, label, value }: { icon: LucideIcon; label: string; value: string }) => (
  <div className="min-w-0 flex-1">
    <p className="flex items-center gap-1.5 text-xs text-faint">
      <Icon className="size-3.5" />
      {label}
    </p>
    <p className="truncate font-medium" data-tip={value}>
      {value}
    </p>
  </div>
);
