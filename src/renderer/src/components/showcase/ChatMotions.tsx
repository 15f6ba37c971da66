/*
 * Shows mock-ups of the chat's small motions with buttons to trigger them. It owns no motion: play
 * and onGlow come from the parent, and the elements to be moved are marked with data-motion. Most
 * buttons call straight through to the parent. The bubble takes a detour, because its element must
 * first be created: the click raises a counter, React renders a new bubble, and a layout effect
 * then plays the motion on it.
 */
import { Brain, Terminal } from 'lucide-react';
import { type ReactNode, useLayoutEffect, useState } from 'react';

import { classNames } from '../../lib/class-names';
import { Badge } from '../ui/Badge';
import { Button, type ButtonProps } from '../ui/Button';
import { useShowcaseText } from './showcase-text';

/**
 * These names must also be motions that the parent can play without an argument, otherwise its
 * play function no longer fits the property. The glow is missing here because it takes a colour.
 */
type ChatMotion = 'suggestions' | 'bubble' | 'reasoningDone' | 'threadSwitch';

interface Props {
  /** Gives the function that plays a motion. */
  play: (motion: ChatMotion) => () => void;
  /**
   * Called on the click itself with the colour for the outcome: indigo for a finished tool, red
   * for a failed one. Both glow on the same mock-up.
   */
  onGlow: (color: 'indigo' | 'red') => void;
}

/**
 * Each text is its own React key, so no two may be equal. Their rows begin invisible and stay so
 * until the first play, which the parent starts by timer unless the button is clicked sooner.
 */
const SUGGESTIONS = ['能否详细解释一下用户留存率的计算方式？', '对比一下去年同期的数据表现'];

/** The five small motions of the chat, on mock-ups of what they move there. */
export function ChatMotions({ play, onGlow }: Props) {
  // Takes the Chinese wording and gives the text to show; in the test, "触发 E3 (气泡滑入)" comes out as
  // "Play E3 (a message slides in)". Changing a Chinese text here therefore touches its
  // translation too.
  const say = useShowcaseText();
  /** How many bubbles have been added so far; only the newest is shown. */
  const [bubble, setBubble] = useState(0);
  // A layout effect runs when the new bubble is on the page but before the browser paints, so it
  // does not flash in its final place first. The counter is also the bubble's key: a third click
  // turns 2 into 3, React drops the old element and makes another, and one bubble remains. The
  // parent passes a new play function on each render, so listing it as a dependency would replay
  // the bubble without a click.
  useLayoutEffect(() => {
    // Zero means that no bubble has been added. On mount this also comes before the parent's
    // effect has made the motions. The first call picks the motion and the second plays it.
    if (bubble > 0) play('bubble')();
  }, [bubble]); // eslint-disable-line react/exhaustive-deps

  return (
    <section className="flex flex-col gap-3">
      <header>
        <h3 className="text-sm font-semibold">{say('主程序聊天微动效演示 (E1 - E5)')}</h3>
        <p className="mt-0.5 text-xs text-muted-foreground">
          {say('这里展示了实际应用于主程序的 5 种核心微动效，可直接点击按钮触发测试。')}
        </p>
      </header>
      <div className="grid gap-4 md:grid-cols-2">
        <Card title={say('E1 & E2 动效测试')}>
          <Buttons>
            <Play onClick={play('suggestions')}>{say('触发 E1 (建议交错)')}</Play>
            <Play onClick={() => onGlow('indigo')}>{say('触发 E2 (完成靛蓝光)')}</Play>
            <Play onClick={() => onGlow('red')}>{say('触发 E2 (错误红光)')}</Play>
          </Buttons>
          <div data-motion="tool" className="flex items-center gap-2.5 rounded-md border bg-card px-3 py-2.5">
            <Terminal className="text-muted-foreground" aria-hidden />
            <div className="min-w-0 flex-1">
              <code className="block truncate text-xs">npm run build</code>
              <p className="text-2xs text-faint">{say('E2 呼吸光环测试目标')}</p>
            </div>
            <Badge tone="success">{say('完成')}</Badge>
          </div>
          <ul className="flex flex-col gap-2">
            {SUGGESTIONS.map((suggestion) => (
              <li
                key={suggestion}
                data-motion="suggestion"
                className="invisible flex justify-between gap-3 rounded-md border bg-card px-3 py-2 text-sm opacity-0"
              >
                {say(suggestion)}
                <span className="text-primary">→</span>
              </li>
            ))}
          </ul>
        </Card>

        <Card title={say('E3 & E4 动效测试')}>
          <Buttons>
            <Play onClick={() => setBubble(bubble + 1)}>{say('触发 E3 (气泡滑入)')}</Play>
            <Play onClick={play('reasoningDone')}>{say('触发 E4 (思考结束)')}</Play>
          </Buttons>
          <div
            data-motion="reasoning"
            className="decoration flex gap-2.5 rounded-md border border-[rgba(99,102,241,0.4)] bg-card px-3 py-2.5"
          >
            <Brain className="mt-0.5 animate-pulse text-primary" aria-hidden />
            <div>
              <p className="text-sm font-medium">{say('E4 思考卡片 (完成脉冲测试)')}</p>
              <p className="mt-0.5 text-xs text-muted-foreground">
                {say('思考过程解析中...点击触发 E4 观察柔和扩散的靛蓝波纹。')}
              </p>
            </div>
          </div>
          <div className="flex min-h-[70px] flex-1 flex-col justify-end gap-2 overflow-hidden rounded-md bg-muted p-3">
            <Bubble>{say('历史模拟消息，点击上方触发进行全新气泡滑入演示！')}</Bubble>
            {bubble > 0 && (
              <Bubble key={bubble} isOwn>
                {say('用户: 请帮我生成一份数据分析报告！')}
              </Bubble>
            )}
          </div>
        </Card>

        <Card title={say('E5 对话线程切换测试')} className="md:col-span-2">
          <Buttons>
            <Play onClick={play('threadSwitch')}>{say('点击切换对话 (触发 E5)')}</Play>
          </Buttons>
          <div className="flex overflow-hidden rounded-md border bg-card text-sm">
            <div className="w-48 shrink-0 border-r bg-rail p-2">
              <p className="px-2 py-1 text-2xs text-faint">{say('最近对话')}</p>
              <p className="truncate rounded-sm bg-accent px-2 py-1.5 text-accent-foreground">
                {say('💬 研发规划讨论')}
              </p>
              <p className="truncate px-2 py-1.5 text-muted-foreground">{say('💬 知识库设计脑暴')}</p>
            </div>
            <div data-motion="thread" className="min-w-0 flex-1 p-4">
              <p className="font-medium">{say('⚡ 研发规划讨论')}</p>
              <p className="mt-1 text-xs text-muted-foreground">
                {say(
                  '这是切换后的对话面板。点击“切换对话”可观察到此面板向右微移（x: -4px）并缓缓渐现入场的极高级微动效。',
                )}
              </p>
            </div>
          </div>
        </Card>
      </div>
    </section>
  );
}

/**
 * The title is both the heading and the accessible name. The extra class lets the last card span
 * two columns, and min-w-0 lets a card become narrower than its content, so that long lines are
 * cut off instead of widening the grid.
 */
const Card = ({ title, className, children }: { title: string; className?: string; children: ReactNode }) => (
  <section aria-label={title} className={classNames('ui-card flex min-w-0 flex-col gap-3 p-4', className)}>
    <h4 className="text-sm font-medium">{title}</h4>
    {children}
  </section>
);

/**
 * Wraps onto further rows, since three buttons with long labels may not fit beside each other in a
 * narrow card.
 */
const Buttons = ({ children }: { children: ReactNode }) => (
  <div className="flex flex-wrap gap-2">{children}</div>
);

/**
 * The properties are spread last, so a caller can still override the variant or the size.
 */
const Play = (props: ButtonProps) => <Button variant="outline" size="sm" {...props} />;

/**
 * Only an own bubble carries the data-motion mark; with undefined, React leaves the attribute out.
 * The older message on the left is thus not marked as a target and stays apart from the one that
 * slides in.
 */
const Bubble = ({ isOwn = false, children }: { isOwn?: boolean; children: ReactNode }) => (
  <p
    data-motion={isOwn ? 'bubble' : undefined}
    className={classNames(
      'max-w-[85%] rounded-lg px-3 py-1.5 text-sm',
      isOwn ? 'self-end bg-primary/10' : 'self-start bg-card',
    )}
  >
    {children}
  </p>
);
