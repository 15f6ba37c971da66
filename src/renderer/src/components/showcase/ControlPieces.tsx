/*
 * Renders working samples of the kit's controls, one `Piece` for each group. Every switch,
 * checkbox, picker and tab strip that can be changed is controlled by local state, so a click goes
 * to the state and comes back as a prop on the next render. The visible text is kept as Chinese
 * source text and passed through `say` while rendering; the names of variants and sizes stay as
 * they are. One list of options feeds both the segmented control and the tabs.
 */
import { ArrowUp, LayoutGrid, List, Pencil, Trash2 } from 'lucide-react';
import { useState } from 'react';

import { Button, IconButton } from '../ui/Button';
import { Checkbox } from '../ui/Checkbox';
import { FolderCombobox } from '../ui/FolderCombobox';
import { Input, Select, Textarea } from '../ui/Input';
import { SegmentedControl } from '../ui/SegmentedControl';
import { Tabs } from '../ui/Tabs';
import { Toggle, ToggleRow } from '../ui/Toggle';
import { Piece } from './Piece';
import { useShowcaseText } from './showcase-text';

/**
 * The names serve as prop, React key and caption at once. `as const` keeps them as literal types;
 * as plain strings they would not fit a `variant` prop that takes a fixed set.
 */
const VARIANTS = ['default', 'secondary', 'outline', 'ghost', 'destructive'] as const;
/**
 * Source names, translated one by one when the combobox is rendered. A slash separates parent and
 * child, as in 'Projects/花园'.
 */
const FOLDERS = ['Inbox', 'Projects', 'Projects/花园', 'Areas/Health', 'Resources'];
/**
 * The labels are untranslated here because `say` comes from a hook, which can only be called
 * inside the component.
 */
const LAYOUTS = [
  { value: 'grid', label: '网格', icon: <LayoutGrid /> },
  { value: 'list', label: '列表', icon: <List /> },
];

/** What a person presses, types into or chooses from. */
export function ControlPieces() {
  const say = useShowcaseText();
  // Shared by both switches: pressing the first also moves the disabled one, whose own handler
  // does nothing.
  const [isOn, setIsOn] = useState(true);
  const [isChecked, setIsChecked] = useState(true);
  const [layout, setLayout] = useState('grid');
  // Separate from `layout` although both choose among the same options, so that changing the tab
  // leaves the segmented control alone. The sentence in the tab shows this value, not its label:
  // with 'grid' the source text '“{name}”的内容' becomes '“grid”的内容'. A translation has to keep
  // `{name}` for that.
  const [tab, setTab] = useState('grid');
  // Starts as one of the names in `FOLDERS`, untranslated, and goes through `say` when rendered so
  // that it matches the translated list.
  const [folder, setFolder] = useState('Projects/花园');
  // Replaces only the label and carries `value` and `icon` over, so the selected values stay the
  // same in each language.
  const layouts = LAYOUTS.map(({ label, ...other }) => ({ ...other, label: say(label) }));
  return (
    <>
      <Piece title={say('按钮')} source="ui/Button" wide>
        {VARIANTS.map((variant) => (
          <Button key={variant} variant={variant} translate="no">
            {variant}
          </Button>
        ))}
        <Button size="sm" translate="no">
          sm
        </Button>
        <Button size="lg" translate="no">
          lg
        </Button>
        <Button busy translate="no">
          busy
        </Button>
        <Button disabled translate="no">
          disabled
        </Button>
      </Piece>
      <Piece title={say('图标按钮')} source="ui/Button">
        <IconButton label={say('编辑')}>
          <Pencil aria-hidden />
        </IconButton>
        <IconButton label={say('发送')} variant="default">
          <ArrowUp aria-hidden />
        </IconButton>
        <IconButton label={say('删除')} variant="destructive">
          <Trash2 aria-hidden />
        </IconButton>
      </Piece>
      <Piece title={say('开关与勾选')} source="ui/Toggle, ui/Checkbox">
        <Toggle aria-label={say('开关')} on={isOn} onClick={() => setIsOn(!isOn)} />
        <ToggleRow aria-label={say('停用的开关')} on={isOn} disabled onClick={() => {}} />
        <Checkbox checked={isChecked} onCheckedChange={setIsChecked}>
          {say('勾选')}
        </Checkbox>
        <Checkbox indeterminate checked={false} onCheckedChange={() => {}}>
          {say('部分')}
        </Checkbox>
      </Piece>
      <Piece title={say('输入')} source="ui/Input" wide>
        <Input aria-label={say('单行')} className="w-48" placeholder={say('单行文字')} />
        <Select aria-label={say('下拉')} className="w-40" defaultValue="b">
          <option value="a">{say('第一项')}</option>
          <option value="b">{say('第二项')}</option>
        </Select>
        <Input aria-label={say('停用')} className="w-40" disabled value={say('停用')} />
        <Textarea aria-label={say('多行')} className="w-full" rows={2} placeholder={say('多行文字')} />
      </Piece>
      <Piece title={say('文件夹')} source="ui/FolderCombobox">
        <FolderCombobox
          label={say('文件夹')}
          className="w-60"
          value={say(folder)}
          folders={FOLDERS.map(say)}
          placeholder={say('选择文件夹…')}
          searchPlaceholder={say('搜索文件夹…')}
          onChange={setFolder}
        />
      </Piece>
      <Piece title={say('单选')} source="ui/SegmentedControl">
        <SegmentedControl aria-label={say('布局')} value={layout} options={layouts} onChange={setLayout} />
      </Piece>
      <Piece title={say('标签页')} source="ui/Tabs" wide>
        <Tabs value={tab} onValueChange={setTab} tabs={layouts} className="w-full">
          <p className="text-sm text-muted-foreground">{say('“{name}”的内容').replace('{name}', tab)}</p>
        </Tabs>
      </Piece>
    </>
  );
}
