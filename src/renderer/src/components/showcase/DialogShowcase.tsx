/*
 * Shows one `ConfirmDialog` that is shared by several example buttons. A button copies its example
 * into the state together with `open: true`, and the dialog draws whatever the state holds.
 * Confirming and cancelling both just close it, so no answer is acted on. Texts are stored in the
 * source language and translated on rendering.
 */
import { useState } from 'react';

import { Button } from '../ui/Button';
import { ConfirmDialog, type ConfirmDialogProps } from '../ui/ConfirmDialog';
import { useShowcaseText } from './showcase-text';

/**
 * Picked from the dialog's own props, so a change to their types there shows up here as a type
 * error.
 */
type Question = Pick<ConfirmDialogProps, 'title' | 'description' | 'confirmLabel' | 'variant'>;

/**
 * `button` is the caption of the opening button and also its React key, so it must differ between
 * examples. The other fields go to the dialog.
 */
const EXAMPLES: (Question & { button: string })[] = [
  {
    button: 'Destructive（危险）',
    title: '确认删除？',
    description: '此操作无法撤销，所有相关数据将被永久移除。',
    confirmLabel: '删除',
    variant: 'destructive',
  },
  {
    button: 'Warning（警告）',
    title: '放弃未保存的更改？',
    description: '你有未保存的修改，离开页面后将丢失。',
    confirmLabel: '放弃',
    variant: 'warning',
  },
  {
    button: 'Default（默认）',
    title: '确认操作？',
    description: '这是一个通用确认示例。',
    confirmLabel: '确认',
    variant: 'default',
  },
];

/**
 * Each rule is its own React key, so no two may have the same text.
 */
const RULES = [
  '容器：圆角、边框、卡片背景、内边距、大阴影、较小的最大宽度（max-w-sm）',
  '遮罩：前景色 20%，不加模糊',
  '动画：淡入并从 95% 放大，150 毫秒',
  '键盘：Escape 关闭',
  '禁止：新代码不得使用浏览器自带的 confirm 和 alert',
];

/** The confirmation dialog in its three variants, and the rules behind its look. */
export function DialogShowcase() {
  const say = useShowcaseText();
  // Text and visibility live in one object, so a single update opens the dialog with the right
  // question. The blank texts stand only until the first example is chosen.
  const [dialog, setDialog] = useState<Question & { open: boolean }>({
    open: false,
    title: '',
    description: '',
    confirmLabel: '确认',
    variant: 'default',
  });
  // Changes `open` alone. The last question stays in the state, so the dialog's text and variant
  // do not switch to the initial values as it closes.
  const close = () => setDialog({ ...dialog, open: false });
  return (
    <section className="flex flex-col gap-4">
      <header>
        <h2 className="text-lg font-semibold">{say('弹窗组件 (ConfirmDialog)')}</h2>
        <p className="mt-1 text-sm text-muted-foreground">
          {say('代替 WebView 自带 confirm 的确认弹窗，有 destructive、warning、default 三种样式。')}
        </p>
      </header>
      <div className="flex flex-wrap gap-2">
        {EXAMPLES.map(({ button, title, description, confirmLabel, variant }) => (
          <Button
            key={button}
            variant="outline"
            onClick={() => setDialog({ open: true, title, description, confirmLabel, variant })}
          >
            {say(button)}
          </Button>
        ))}
      </div>
      <div className="rounded-lg border bg-muted px-4 py-3 text-sm">
        <h3 className="font-medium">{say('设计规范')}</h3>
        <ul className="mt-1.5 flex flex-col gap-1 text-muted-foreground">
          {RULES.map((rule) => (
            <li key={rule}>{say(rule)}</li>
          ))}
        </ul>
      </div>
      <ConfirmDialog
        {...dialog}
        title={say(dialog.title)}
        description={say(dialog.description ?? '')}
        confirmLabel={say(dialog.confirmLabel ?? '')}
        onConfirm={close}
        onCancel={close}
      />
    </section>
  );
}
