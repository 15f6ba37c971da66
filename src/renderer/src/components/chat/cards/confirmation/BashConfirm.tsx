/*
 * Shows a shell command with its hidden characters made visible and passes on a yes or no. The
 * answer comes from a button or from the timer; both go through respond, which locks the buttons
 * until onRespond has settled. The label and the refusal timer both count from askedAt, so a card
 * that is mounted late still ends on time. A change in the store of pending requests blocks
 * approval for a moment, while rejecting stays possible.
 */
import { Check, Folder, TriangleAlert, X } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';

import { ageOf } from '../../../../../../shared/stopwatch';
import type { BashConfirmRequest } from '../../../../../../shared/types/chat';
import { useLanguage } from '../../../../lib/language';
import { Button } from '../../../ui/Button';
import { useElapsedSeconds } from '../../tools/shell/useElapsedSeconds';
import { AskingConversation } from './AskingConversation';
import { splitCommand } from './command-parts';
import { usePendingConfirmations } from './pending-confirmations';

/** Timeout of the confirmation. The main process has the same timeout and treats no answer as a refusal. */
const WAIT_SECONDS = 60;

const TEXT = {
  en: {
    dangerousCommand: 'Dangerous command confirmation',
    action: 'Is this what you want?',
    allowExecute: 'Allow execution',
    reject: 'Reject',
    folder: 'Runs in',
    autoReject: (seconds: number) => `Auto-reject after ${seconds}s`,
    // This key and the two after it are the part types of splitCommand other than text. showAll
    // looks them up by type, so a new type needs an entry in both languages.
    character: (code: string) => code,
    'empty lines': (count: string) => `${count} empty lines`,
    blanks: (count: string) => `${count} blanks`,
  },
  zh: {
    dangerousCommand: '危险命令确认',
    action: '这是你想要的吗？',
    allowExecute: '允许执行',
    reject: '拒绝',
    folder: '执行目录',
    autoReject: (seconds: number) => `${seconds}s 后自动拒绝`,
    character: (code: string) => code,
    'empty lines': (count: string) => `${count} 个空行`,
    blanks: (count: string) => `${count} 个空格`,
  },
};

/** A click right after a card has come or gone was meant for what stood there before. */
const SETTLES_AFTER_MS = 700;

interface BashConfirmProps extends BashConfirmRequest {
  /** Epoch milliseconds. */
  askedAt: number;
  /** Sends the answer; when that fails, the card can be answered again. */
  onRespond: (callId: string, approved: boolean) => void | Promise<void>;
}

/** Confirmation of a dangerous shell command; refuses it automatically after the timeout. */
export function BashConfirm({
  callId,
  conversationId,
  command,
  isAction,
  reason: givenReason,
  translations,
  folder,
  askedAt,
  onRespond,
}: BashConfirmProps) {
  const language = useLanguage();
  const text = TEXT[language];
  const title = isAction ? text.action : text.dangerousCommand;
  const reason = translations?.[language] ?? givenReason;
  // Feeds only the label; the timer below does the refusing. 20 seconds after askedAt it reads 40,
  // and it stops at 0.
  const secondsLeft = Math.max(0, WAIT_SECONDS - useElapsedSeconds(askedAt));
  /** Prevents a double submit: a second answer could reach another command that waits under the same id. */
  const [isSending, setIsSending] = useState(false);

  const pending = usePendingConfirmations();
  // The store state whose waiting time has passed. It starts undefined, so a new card cannot be
  // approved at once.
  const [settled, setSettled] = useState<object>();
  // Each store change brings a new state object and restarts the wait, even if it concerns a
  // project or a question. Approval opens once 700 ms pass without a change.
  useEffect(() => {
    const timer = setTimeout(() => setSettled(pending), SETTLES_AFTER_MS);
    return () => clearTimeout(timer);
  }, [pending]);

  const respond = (approved: boolean) => {
    const finish = () => setIsSending(false);
    setIsSending(true);
    Promise.resolve(onRespond(callId, approved)).then(finish, finish);
  };
  // An effect event sees the latest isSending and onRespond without being a dependency, so a
  // render does not restart the timer. While an answer is under way, no refusal follows it.
  const rejectOnTimeout = useEffectEvent(() => {
    if (!isSending) respond(false);
  });
  useEffect(() => {
    // A card mounted 20 seconds after the question waits 60000 - 20000 = 40000 ms; after more than
    // a minute the delay is negative and the timer fires at once. An askedAt in the future counts
    // as age 0, which keeps the wait within a minute.
    const timer = setTimeout(rejectOnTimeout, WAIT_SECONDS * 1000 - Math.max(0, ageOf(askedAt)));
    return () => clearTimeout(timer);
  }, [askedAt]);

  const showAll = (typed: string) =>
    splitCommand(typed).map(({ type, value }, index) =>
      type === 'text' ? (
        value
      ) : (
        <mark key={index} data-type={type}>
          {text[type](value)}
        </mark>
      ),
    );

  return (
    <div className="reading-inset my-3">
      <section className="danger-card" aria-label={title}>
        <p role="alert" className="flex items-center gap-2 font-semibold text-destructive">
          <TriangleAlert />
          {title}
        </p>
        <AskingConversation conversationId={conversationId} callId={callId} />
        {reason && <p className="mt-1 text-muted-foreground">{reason}</p>}
        {folder && (
          <p className="mt-2 flex items-center gap-1.5 font-mono text-xs break-all">
            <Folder className="size-3.5 shrink-0 text-muted-foreground" aria-label={text.folder} />
            <span>{showAll(folder)}</span>
          </p>
        )}
        <pre className="terminal command-to-approve" tabIndex={0}>
          {showAll(command)}
        </pre>
        <div className="mt-3 flex flex-wrap items-center gap-2">
          <Button
            variant="destructive"
            disabled={isSending || settled !== pending}
            onClick={() => respond(true)}
          >
            <Check />
            {text.allowExecute}
          </Button>
          <Button variant="outline" disabled={isSending} onClick={() => respond(false)}>
            <X />
            {text.reject}
          </Button>
          <span className="ml-auto text-xs text-muted-foreground tabular-nums">
            {text.autoReject(secondsLeft)}
          </span>
        </div>
      </section>
    </div>
  );
}
