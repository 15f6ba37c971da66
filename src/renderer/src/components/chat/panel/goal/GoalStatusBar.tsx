/*
 * Shows either the goal that a conversation has, with buttons that fit its status, or a button
 * that opens a field for a new one. The outer component makes that choice from the status alone
 * and passes the callbacks on. The status line works out its wording from the goal, the settings
 * and whether an answer is running. The field keeps its text as a draft per conversation, closes
 * before the goal is sent, and gets the text back if sending fails.
 */
import { Ban, CircleCheck, CirclePause, type LucideIcon, Target } from 'lucide-react';
import { toast } from 'sonner';

import type { Goal, GoalAction } from '../../../../../../shared/types/goals';
import { useDraft } from '../../../../hooks/useDraft';
import { useLoaded } from '../../../../hooks/useLoaded';
import { isComposing } from '../../../../lib/composing';
import { getLanguage, useText } from '../../../../lib/language';
import { reportUnsaved } from '../../../../lib/report-unsaved';
import { Button } from '../../../ui/Button';
import { Input } from '../../../ui/Input';
import { quietly } from '../quietly';

/**
 * Idle and failed goals do not reach the status line, but the type asks for an icon for every
 * status.
 */
const STATUS_ICON: Record<Goal['status'], LucideIcon> = {
  idle: Target,
  active: Target,
  paused: CirclePause,
  done: CircleCheck,
  failed: Ban,
};

/**
 * The order here is the order of the buttons. An active goal gets pause, clear and abandon, a
 * paused one resume, clear and abandon, and one that is done can just be cleared.
 */
const ACTIONS: { action: GoalAction; fits: Goal['status'][] }[] = [
  { action: 'pause', fits: ['active'] },
  { action: 'resume', fits: ['paused'] },
  { action: 'clear', fits: ['active', 'paused', 'done'] },
  { action: 'abandon', fits: ['active', 'paused'] },
];

const TEXT = {
  en: {
    status: { idle: 'Idle', active: 'In progress', paused: 'Paused', done: 'Reached', failed: 'Given up' },
    waiting: 'Goes on with your next message',
    paused: {
      turn_budget: 'Paused: all turns are used',
      token_budget: 'Paused: the token budget is used up',
      judge_failed: 'Paused: nobody could judge whether it is reached',
    },
    action: { pause: 'Pause', resume: 'Resume', clear: 'Clear', abandon: 'Give up' },
    // The budget may be a string because a budget of 0 is shown as a sign: 3 turns used of 0 reads
    // “3/∞ turns”.
    turns: (used: number, budget: number | string) => `${used}/${budget} turns`,
    setGoal: 'Set a goal',
    notBegun: 'Send a first message, or begin it with “/goal”.',
    example: 'Describe the goal, e.g. sort all files in the Inbox into PARA folders',
    set: 'Set',
    cancel: 'Cancel',
    off: 'Goal mode is switched off',
    whereToSwitch: 'Switch it on in Settings > Goal.',
  },
  zh: {
    status: { idle: '空闲', active: '进行中', paused: '已暂停', done: '已达成', failed: '已放弃' },
    waiting: '将在你发送下一条消息后继续',
    paused: {
      turn_budget: '已暂停：轮数已用完',
      token_budget: '已暂停：Token 预算已用完',
      judge_failed: '已暂停：未能判定是否达成',
    },
    action: { pause: '暂停', resume: '恢复', clear: '清除', abandon: '放弃' },
    turns: (used: number, budget: number | string) => `${used}/${budget} 轮`,
    setGoal: '设定目标',
    notBegun: '请先发送一条消息，或以“/goal”开头发送。',
    example: '描述要达成的目标，例如：整理 Inbox 全部文件到 PARA',
    set: '设定',
    cancel: '取消',
    off: '目标模式已关闭',
    whereToSwitch: '可在“设置 > 目标”中开启。',
  },
};

interface GoalStatusBarProps {
  goal: Goal | null;
  /** Null before the conversation has begun: it has no goal then. */
  conversationId: string | null;
  /** Whether the agent is at work here. A goal is pursued only then: its runs begin with a message of the person. */
  isAnswering: boolean;
  /**
   * Resolves to null if goal mode is switched off and nothing was set, and rejects if setting the
   * goal failed. The field treats the two differently.
   */
  onSet: (description: string) => Promise<Goal | null>;
  onControl: (action: GoalAction) => Promise<void>;
  /** Called after every action to focus the composer: the pressed button may be gone, and the focus with it. */
  onDone: () => void;
}

/** The goal of the conversation, in one line. */
export function GoalStatusBar({
  goal,
  conversationId,
  isAnswering,
  onSet,
  onControl,
  onDone,
}: GoalStatusBarProps) {
  // A goal that was given up makes room for a new one, while one that is done stays until it is
  // cleared.
  const hasGoal = goal && goal.status !== 'idle' && goal.status !== 'failed';
  return (
    <div className="flex min-h-8 shrink-0 flex-wrap items-center gap-x-2 px-3 text-xs">
      {hasGoal ? (
        <StatusLine goal={goal} isAnswering={isAnswering} onControl={onControl} onDone={onDone} />
      ) : (
        <SetGoal conversationId={conversationId} onSet={onSet} onDone={onDone} />
      )}
    </div>
  );
}

function StatusLine({
  goal,
  isAnswering,
  onControl,
  onDone,
}: { goal: Goal } & Pick<GoalStatusBarProps, 'isAnswering' | 'onControl' | 'onDone'>) {
  const text = useText(TEXT);
  const { value: settings } = useLoaded(() => window.api.goalGetSettings());
  const { status, description, turnsUsed, turnBudget, doneSummary } = goal;
  // Compared with false, because the settings are missing until they have loaded, and the line
  // should not claim in the meantime that the mode is off.
  const isOff = status === 'active' && settings?.enabled === false;
  const state = isOff ? text.off : describeState(goal, isAnswering, text);
  const Icon = STATUS_ICON[status];
  // 1 of 2 turns gives 50, and 5 of 4 would give 125 but is capped at 100. A budget of 0 gives no
  // usable share, which is why the bar is rendered for budgets above 0 alone.
  const share = Math.min(100, Math.round((turnsUsed / turnBudget) * 100));
  return (
    <>
      <Icon className="ml-1.75 size-3.5 shrink-0 text-primary" />
      <span className="max-w-max flex-[1_1_4rem] truncate font-medium" data-tip={description}>
        {description}
      </span>
      <span
        className="max-w-full truncate text-muted-foreground"
        data-tip={isOff ? text.whereToSwitch : state}
      >
        {state}
      </span>
      <span className="shrink-0 text-faint tabular-nums">{text.turns(turnsUsed, turnBudget || '∞')}</span>
      {status === 'active' && turnBudget > 0 && (
        <span className="h-1 w-16 shrink overflow-hidden rounded-full bg-muted">
          <span className="block h-full bg-primary transition-[width]" style={{ width: `${share}%` }} />
        </span>
      )}
      {status === 'done' && doneSummary && (
        <span className="max-w-max flex-[1_1_4rem] truncate text-muted-foreground" data-tip={doneSummary}>
          {`— ${doneSummary}`}
        </span>
      )}
      <span className="ml-auto flex shrink-0">
        {ACTIONS.filter(({ fits }) => fits.includes(status)).map(({ action }) => (
          <Button
            key={action}
            variant="ghost"
            size="sm"
            className="h-6 px-1.5 text-xs text-muted-foreground"
            onClick={() => {
              // Not awaited: the focus moves at once, whatever becomes of the action.
              quietly(onControl)(action);
              onDone();
            }}
          >
            {text.action[action]}
          </Button>
        ))}
      </span>
    </>
  );
}

/**
 * Looks at the status before the reason, since a resumed goal may still carry the reason of its
 * last pause. An active goal without a running answer is waiting for the person. A pause by the
 * person, or one without a reason, gets the plain word; paused with turn_budget becomes “Paused:
 * all turns are used”.
 */
function describeState(
  { status, pausedReason }: Goal,
  isAnswering: boolean,
  text: (typeof TEXT)['en'],
): string {
  if (status === 'active' && !isAnswering) return text.waiting;
  if (status !== 'paused' || !pausedReason || pausedReason === 'user') return text.status[status];
  return text.paused[pausedReason];
}

/**
 * The draft doubles as the state of the field: null means closed, an empty string means open with
 * nothing typed yet. There is no separate flag that could disagree with it.
 */
function SetGoal({
  conversationId,
  onSet,
  onDone,
}: Pick<GoalStatusBarProps, 'conversationId' | 'onSet' | 'onDone'>) {
  /** Null while the field is closed. */
  const {
    value: description,
    latest,
    change,
    drop,
  } = useDraft<string | null>(
    `goal:${conversationId}`, // or Enter would give another conversation the goal that was typed for this one
    null,
  );
  const text = useText(TEXT);
  // Discards the text as well, so after Escape or Cancel the field opens empty the next time.
  const close = () => {
    drop();
    onDone();
  };
  // Blank text does nothing and leaves the field open. Otherwise there are three ends: a goal was
  // set and nothing more is said, null brings a hint where to switch the mode on, and an error
  // brings the text back.
  const submit = async () => {
    const wanted = description?.trim();
    if (!wanted) return;
    // Before the call, so that the person can go on in the composer while it runs. The trimmed
    // text is kept in wanted, because the draft is gone from here on.
    close();
    try {
      // Not a failure: the field stays closed, or it would come back at every Enter.
      if (await onSet(wanted)) return;
      // Read again after the wait, because text still holds the language of the render in which
      // the goal was submitted.
      const { off, whereToSwitch } = TEXT[getLanguage()];
      toast.info(off, { description: whereToSwitch });
    } catch (error) {
      reportUnsaved(error);
      // Something new may have been typed during the call, and that wins. An empty or closed field
      // gets the failed text back.
      change(latest() || wanted);
    }
  };

  // Compared with null, because an empty string is an open field and a check for truthiness would
  // never let it open.
  if (description === null || conversationId === null) {
    return (
      <span data-tip={conversationId === null ? text.notBegun : undefined}>
        <Button
          variant="ghost"
          size="sm"
          className="h-6 px-1.5 text-xs text-faint"
          disabled={conversationId === null}
          onClick={() => change('')}
        >
          <Target className="size-3.5" />
          {text.setGoal}
        </Button>
      </span>
    );
  }
  return (
    <>
      <Target className="ml-1.75 size-3.5 shrink-0 text-primary" />
      <Input
        autoFocus
        className="h-7 max-w-xl flex-[1_1_8rem] text-xs"
        aria-label={text.setGoal}
        placeholder={text.example}
        value={description}
        onChange={(event) => change(event.target.value)}
        onKeyDown={(event) => {
          // Enter and Escape also serve to accept or dismiss a suggestion while a character is
          // being composed, as in Chinese input. They must not submit or close the field then.
          if (isComposing(event)) return;
          if (event.key === 'Escape') close();
          if (event.key !== 'Enter') return;
          event.preventDefault(); // or the message below, which gets the focus, would get a new line
          void submit();
        }}
      />
      <Button size="sm" className="h-7 text-xs" onClick={() => void submit()}>
        {text.set}
      </Button>
      <Button variant="ghost" size="sm" className="h-7 text-xs" onClick={close}>
        {text.cancel}
      </Button>
    </>
  );
}
