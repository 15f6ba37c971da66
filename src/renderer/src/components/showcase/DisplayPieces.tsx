/*
 * Renders the parts of the kit that present content, from badges and avatars to a chart, a long
 * text and the mascots, along with the loading, empty and failed states. Most of them get fixed
 * props; a switch in the settings sample is the only one with state here. The chart's option and
 * the long text are derived from translated strings and memoized, so pressing that switch does not
 * build them again.
 */
import { Leaf, Palette } from 'lucide-react';
import { useMemo, useState } from 'react';

import { MascotDashboardScroll } from '../mascots/MascotDashboardScroll';
import { MascotInboxTray } from '../mascots/MascotInboxTray';
import { MascotMemoryBottle } from '../mascots/MascotMemoryBottle';
import { MascotSkillsRack } from '../mascots/MascotSkillsRack';
import { Avatar } from '../ui/Avatar';
import { Badge, Kbd } from '../ui/Badge';
import { Button } from '../ui/Button';
import { Collapsible } from '../ui/Collapsible';
import { EChart } from '../ui/EChart';
import { EmptyState, Spinner } from '../ui/EmptyState';
import { LongText } from '../ui/LongText';
import { FailureBox } from '../ui/PartErrorBoundary';
import { FormRow, Section } from '../ui/Section';
import { Skeleton } from '../ui/Skeleton';
import { Toggle } from '../ui/Toggle';
import { Piece } from './Piece';
import { useShowcaseText } from './showcase-text';

/**
 * Each tone is passed as a prop, printed as the badge's text and used as its key. `as const` keeps
 * the literal types that a restricted `tone` prop needs.
 */
const TONES = [
  'neutral',
  'primary',
  'success',
  'warning',
  'destructive',
  'info',
  'indigo',
  'purple',
  'pink',
  'cyan',
] as const;
/**
 * Mapped twice, for avatars with a translated fallback and for the primary ones with 'AI'. The
 * repeated keys do not clash, since React compares keys within each array separately.
 */
const SIZES = ['sm', 'md', 'lg'] as const;
/**
 * Takes the category names as one string and splits it at a comma followed by a space, so a
 * translation must keep exactly that separator. '一, 二, 三, 四, 五' gives five categories for the five
 * values 3, 7, 4, 8 and 5; with another separator the whole string would become a single category.
 */
const chartWith = (names: string) => ({
  grid: { left: 28, right: 8, top: 8, bottom: 20 },
  xAxis: { type: 'category', data: names.split(', ') },
  yAxis: { type: 'value', splitNumber: 2 },
  series: [{ type: 'bar', data: [3, 7, 4, 8, 5] }],
});

/** What shows something, or says that there is nothing to show. */
export function DisplayPieces() {
  const say = useShowcaseText();
  // Each press renders the whole component again, which is what the memoized values below are
  // guarding against.
  const [isOn, setIsOn] = useState(true);
  // Kept as a string rather than an array because hook dependencies are compared by identity:
  // equal strings count as unchanged, while a freshly split array would not.
  const names = say('一, 二, 三, 四, 五');
  // Hands `EChart` the same option object on each render until the translated names change.
  const chart = useMemo(() => chartWith(names), [names]);
  // A template whose `{n}` is filled in for each line. Translating it once avoids 2000 calls of
  // `say`, and the placeholder has to survive translation.
  const line = say('第 {n} 行');
  // Builds 2000 lines joined by line breaks. The index starts at 0 and the numbers at 1, so index
  // 0 gives '第 1 行' and index 1999 gives '第 2000 行' in the source text.
  const longText = useMemo(
    () => Array.from({ length: 2000 }, (_, index) => line.replace('{n}', String(index + 1))).join('\n'),
    [line],
  );
  return (
    <>
      <Piece title={say('标记')} source="ui/Badge" wide>
        {TONES.map((tone) => (
          <Badge key={tone} tone={tone} translate="no">
            {tone}
          </Badge>
        ))}
        <span className="flex gap-1">
          <Kbd>Ctrl</Kbd>
          <Kbd>K</Kbd>
        </span>
      </Piece>
      <Piece title={say('头像')} source="ui/Avatar">
        {SIZES.map((size) => (
          <Avatar key={size} size={size} fallback={say('棘')} />
        ))}
        {SIZES.map((size) => (
          <Avatar key={size} size={size} fallback="AI" variant="primary" />
        ))}
      </Piece>
      <Piece title={say('加载中')} source="ui/EmptyState, ui/Skeleton">
        <Spinner label={say('加载中')} />
        <Skeleton className="size-8 rounded-full" />
        <div className="flex flex-1 flex-col gap-2">
          <Skeleton className="h-3.5 w-full rounded-xs" />
          <Skeleton className="h-3.5 w-2/3 rounded-xs" />
        </div>
      </Piece>
      <Piece title={say('设置分组')} source="ui/Section">
        <div className="w-full">
          <Section title={say('外观')} icon={<Palette />} description={say('一组相关的设置')}>
            <FormRow label={say('动效')} description={say('标签为控件命名')}>
              <Toggle on={isOn} onClick={() => setIsOn(!isOn)} />
            </FormRow>
          </Section>
        </div>
      </Piece>
      <Piece title={say('空状态')} source="ui/EmptyState">
        <EmptyState
          className="w-full"
          icon={<Leaf />}
          title={say('这里还没有笔记')}
          description={say('写下第一条吧。')}
          action={<Button size="sm">{say('新建笔记')}</Button>}
        />
      </Piece>
      <Piece title={say('折叠')} source="ui/Collapsible">
        <Collapsible title={say('展开看看')} className="w-full">
          <p className="pb-1 pl-5 text-sm text-muted-foreground">{say('内容只在展开时挂载。')}</p>
        </Collapsible>
      </Piece>
      <Piece title={say('出错的部分')} source="ui/PartErrorBoundary">
        <div className="w-full">
          <FailureBox
            title={say('这部分无法显示')}
            message={say('磁盘已满')}
            hint={say('其余部分照常工作。')}
          />
        </div>
      </Piece>
      <Piece title={say('图表')} source="ui/EChart">
        <EChart option={chart} className="h-36 w-full" label={say('示例柱状图')} />
      </Piece>
      <Piece title={say('长文本')} source="ui/LongText">
        <LongText className="h-36 w-full overflow-auto rounded-md bg-muted p-3 font-mono text-xs">
          {longText}
        </LongText>
      </Piece>
      <Piece title={say('吉祥物')} source="mascots" wide>
        <div className="flex w-full flex-wrap justify-around gap-4">
          <MascotInboxTray />
          <MascotSkillsRack />
          <MascotDashboardScroll />
          <MascotMemoryBottle />
        </div>
      </Piece>
    </>
  );
}
