/*
 * Shows the program's motions on sample content, each with a button that plays it again. After
 * mounting, one effect builds the set of motions for the root element, plays the hero at once and
 * starts two timers for the palette and the suggestions. Buttons reach that set through a ref, so
 * a click always uses the current one and causes no render. Elements carry a data-motion name and
 * often begin transparent, since their motion is what brings them into view. Leaving the page
 * clears the timers and stops the motions.
 */
import { type ReactNode, useEffect, useRef } from 'react';

import { Button } from '../ui/Button';
import { ChatMotions } from './ChatMotions';
import { createShowcaseMotions, type ShowcaseMotions } from './showcase-motions';
import { useShowcaseText } from './showcase-text';

/**
 * Feeds two scenes: all entries become colour cards, and the first six also lend their colours to
 * the orbit. Reordering the list thus recolours the dots. The names serve as React keys and must
 * differ.
 */
const PALETTE = [
  { name: 'Indigo', hex: '#6366F1', role: 'Primary' },
  { name: 'Violet', hex: '#8B5CF6', role: 'Accent' },
  { name: 'Slate', hex: '#475569', role: 'Foreground' },
  { name: 'Bramble', hex: '#78716C', role: 'Muted' },
  { name: 'Amber', hex: '#F59E0B', role: 'Warning' },
  { name: 'Emerald', hex: '#10B981', role: 'Success' },
  { name: 'Rose', hex: '#F43F5E', role: 'Destructive' },
  { name: 'Cyan', hex: '#06B6D4', role: 'Info' },
];
/**
 * The Chinese title and line are handed to say for the shown language, and the title is also the
 * React key, so titles must differ.
 */
const THOUGHTS = [
  { emoji: '🔍', title: '分析需求', line: '理解用户的查询意图和上下文' },
  { emoji: '🧠', title: '推理规划', line: '制定多步骤的解决策略' },
  { emoji: '✨', title: '生成响应', line: '构建结构化的回答内容' },
];
/**
 * Split into single letters, each in a span of its own. A space becomes a no-break space, because
 * an inline block that holds only an ordinary space would have no width. The label on the
 * paragraph lets a screen reader say the name as a whole.
 */
const HERO = 'Marigrove AI';
const ORBIT_DOTS = 6;
/**
 * Both delays count from the same moment, the mount: the palette follows at 1200 ms and the
 * suggestions 300 ms after it, not 1500 ms after it.
 */
const PALETTE_AFTER_MS = 1200;
const SUGGESTIONS_AFTER_MS = 1500;

/** The program's motions, each to be played again. What waits for its first play is invisible until then. */
export function AnimationShowcase() {
  const say = useShowcaseText();
  const root = useRef<HTMLDivElement>(null);
  // Empty during the first render, because the motions need elements that exist only once React
  // has put them on the page.
  const motions = useRef<ShowcaseMotions>(undefined);
  // Returns a handler and plays nothing yet; the ref is read on the click, so a handler made
  // before the effect ran still finds the motions. Two names are left out: toolGlow needs a
  // colour, and stop is for leaving the page.
  const play = (name: Exclude<keyof ShowcaseMotions, 'toolGlow' | 'stop'>) => () => motions.current?.[name]();

  // The empty dependency list ties one set of motions to one mount. Running this again on a render
  // would restart the hero.
  useEffect(() => {
    const made = createShowcaseMotions(root.current!);
    motions.current = made;
    made.hero();
    const palette = setTimeout(made.palette, PALETTE_AFTER_MS);
    const suggestions = setTimeout(made.suggestions, SUGGESTIONS_AFTER_MS);
    // Without clearing them, a page left within the first 1.5 seconds would still have a timer
    // start a motion on removed elements. It stops the set held in made, the very one that this
    // run of the effect created.
    return () => {
      clearTimeout(palette);
      clearTimeout(suggestions);
      made.stop();
    };
  }, []);

  return (
    <div ref={root} className="flex flex-col gap-8">
      <header>
        <h2 className="text-lg font-semibold">{say('anime.js 动效展示')}</h2>
        <p className="mt-1 text-sm text-muted-foreground">
          {say('贴合墨纸设计系统的动效演示，点击按钮可重播')}
        </p>
      </header>
      <ChatMotions play={play} onGlow={(color) => motions.current?.toolGlow(color)} />

      <Scene title={say('文字揭示（Hero Reveal）')} onReplay={play('hero')}>
        <div className="grid h-44 place-content-center gap-3 text-center">
          <p role="img" className="text-3xl font-bold text-primary perspective-midrange" aria-label={HERO}>
            {HERO.split('').map((letter, index) => (
              <span key={index} data-motion="hero-letter" className="inline-block opacity-0" aria-hidden>
                {letter === ' ' ? '\u00A0' : letter}
              </span>
            ))}
          </p>
          <p data-motion="hero-subtitle" className="text-sm text-muted-foreground opacity-0">
            {say('AI 原生知识管理 · 墨纸设计系统')}
          </p>
          <i
            data-motion="hero-line"
            className="h-px w-full origin-left bg-linear-to-r from-transparent via-faint to-transparent"
            style={{ transform: 'scaleX(0)' }}
          />
        </div>
      </Scene>

      <Scene title={say('色彩卡交错入场（Stagger）')} onReplay={play('palette')}>
        <ul className="grid grid-cols-4 gap-3">
          {PALETTE.map(({ name, hex, role }) => (
            // The frame grows under the pointer, since the motion leaves a scale on the card.
            <li key={name} translate="no" className="transition-transform duration-base hover:scale-105">
              <div data-motion="color" className="rounded-md border bg-card p-2 opacity-0">
                <div className="h-12 rounded-sm" style={{ background: hex }} />
                <p className="mt-2 truncate font-mono text-xs">{name}</p>
                <p className="truncate text-2xs text-faint">{role}</p>
              </div>
            </li>
          ))}
        </ul>
      </Scene>

      <Scene title={say('轨道动画（AI 核心视觉）')} onReplay={play('orbit')}>
        <div className="relative grid h-48 place-items-center [&>*]:absolute [&>*]:rounded-full">
          <i className="size-30 border" />
          <i className="size-8 bg-primary" />
          {PALETTE.slice(0, ORBIT_DOTS).map(({ name, hex }) => (
            <i key={name} data-motion="dot" className="size-4" style={{ background: hex }} />
          ))}
        </div>
      </Scene>

      <Scene title={say('卡片揭示（AI 思考过程模拟）')} onReplay={play('reveal')}>
        <ul className="grid min-h-28 grid-cols-3 gap-3 perspective-midrange">
          {THOUGHTS.map(({ emoji, title, line }) => (
            <li key={title} data-motion="thought" className="ui-card p-4 opacity-0">
              <p className="text-xl">{emoji}</p>
              <p className="mt-2 text-sm font-medium">{say(title)}</p>
              <p className="mt-0.5 text-xs text-muted-foreground">{say(line)}</p>
            </li>
          ))}
        </ul>
      </Scene>
    </div>
  );
}

/**
 * Frames one motion with its title and replay button. The title arrives translated and names the
 * section for screen readers as well, which tells the scenes apart although their buttons read the
 * same.
 */
const Scene = ({
  title,
  onReplay,
  children,
}: {
  title: string;
  onReplay: () => void;
  children: ReactNode;
}) => {
  // Asked for here again, since Scene is a component of its own and the word on the button is the
  // one text it does not receive.
  const say = useShowcaseText();
  return (
    <section aria-label={title} className="flex flex-col gap-3">
      <header className="flex items-center justify-between gap-3">
        <h3 className="text-sm font-semibold">{title}</h3>
        <Button variant="outline" size="sm" onClick={onReplay}>
          {say('重播')}
        </Button>
      </header>
      <div className="ui-card overflow-hidden p-5">{children}</div>
    </section>
  );
};
