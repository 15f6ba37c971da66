/*
 * Shows what is laid over the page: a menu, a popover, a tip, a dialog, a sheet, the one-question
 * helpers and toasts. They are opened in different ways. The menu and the popover get a trigger
 * element, the dialog and the sheet follow the state held here, and the questions and toasts are
 * started by plain function calls from click handlers. The answers to the questions are dropped
 * with `void`, since the page has no use for them.
 */
import { Copy, FolderInput, Pin, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { toast } from 'sonner';

import { askConfirm, askText, showMessage } from '../ui/ask';
import { Button } from '../ui/Button';
import { Dialog } from '../ui/Dialog';
import { DropdownMenu, MenuCheckItem, MenuItem, MenuLabel, MenuSeparator, MenuSub } from '../ui/Menu';
import { Popover } from '../ui/Popover';
import { Sheet } from '../ui/Sheet';
import { Piece } from './Piece';
import { useShowcaseText } from './showcase-text';

/**
 * A plain function that returns an element, not a component: it is called in place, and its result
 * is passed as `trigger`. The label must already be translated, because no hook is used here.
 */
const opener = (label: string) => <Button variant="outline">{label}</Button>;

/** What opens over the page. */
export function OverlayPieces() {
  const say = useShowcaseText();
  // One value for both overlays, so the dialog and the sheet cannot be open together: choosing
  // 'sheet' makes `open === 'dialog'` false. `null` means that both are closed.
  const [open, setOpen] = useState<'dialog' | 'sheet' | null>(null);
  // Held outside the menu, so the tick is still right when the menu is closed and opened again.
  const [isPinned, setIsPinned] = useState(true);
  // Serves the dialog, the sheet and the buttons inside them. The sheet passes it as
  // `onOpenChange`, and as it ignores its arguments, each change that the sheet reports ends in
  // closing.
  const close = () => setOpen(null);
  return (
    <>
      <Piece title={say('菜单与浮层')} source="ui/Menu, ui/Popover, data-tip">
        <DropdownMenu trigger={opener(say('菜单'))}>
          <MenuLabel>{say('对话')}</MenuLabel>
          <MenuItem icon={<Copy />} hint="Ctrl+C">
            {say('复制')}
          </MenuItem>
          <MenuCheckItem
            icon={<Pin />}
            checked={isPinned}
            onSelect={(event) => {
              // Cancels the default reaction to a selection, which would close the menu before the
              // person sees the tick change. The plain items have no such handler.
              event.preventDefault();
              // The menu item is controlled, so the tick moves only because this changes the
              // state: the first selection turns `true` into `false`.
              setIsPinned(!isPinned);
            }}
          >
            {say('置顶')}
          </MenuCheckItem>
          <MenuSub label={say('移动到')} icon={<FolderInput />}>
            <MenuItem>{say('项目')}</MenuItem>
            <MenuItem>{say('归档')}</MenuItem>
          </MenuSub>
          <MenuSeparator />
          <MenuItem icon={<Trash2 />} destructive>
            {say('删除')}
          </MenuItem>
        </DropdownMenu>
        <Popover trigger={opener(say('浮层'))} className="p-4 text-sm">
          {say('任意内容')}
        </Popover>
        <Button variant="outline" data-tip={say('data-tip 属性就是提示')}>
          {say('提示')}
        </Button>
      </Piece>
      <Piece title={say('对话框与侧栏')} source="ui/Dialog, ui/Sheet">
        <Button variant="outline" onClick={() => setOpen('dialog')}>
          {say('对话框')}
        </Button>
        <Button variant="outline" onClick={() => setOpen('sheet')}>
          {say('侧栏')}
        </Button>
        <Dialog
          open={open === 'dialog'}
          onClose={close}
          title={say('对话框')}
          description={say('Escape 或点击旁边即可关闭。')}
          footer={<Button onClick={close}>{say('完成')}</Button>}
        >
          <p className="text-sm">{say('内容可以滚动，标题和按钮保持不动。')}</p>
        </Dialog>
        <Sheet open={open === 'sheet'} onOpenChange={close} label={say('侧栏')} width={360}>
          <div className="flex flex-col items-start gap-4 p-6">
            <h2 className="text-lg font-semibold">{say('侧栏')}</h2>
            <p className="text-sm text-muted-foreground">{say('从右侧滑入。')}</p>
            <Button onClick={close}>{say('关闭')}</Button>
          </div>
        </Sheet>
      </Piece>
      <Piece title={say('一句提问')} source="ui/ask">
        <Button
          translate="no"
          variant="outline"
          onClick={() =>
            void askText('sidebar-name:showcase', { title: say('新的名称'), value: say('花园') })
          }
        >
          askText
        </Button>
        <Button translate="no" variant="outline" onClick={() => void askConfirm({ title: say('继续吗？') })}>
          askConfirm
        </Button>
        <Button translate="no" variant="outline" onClick={() => void showMessage({ title: say('已经完成') })}>
          showMessage
        </Button>
      </Piece>
      <Piece title={say('通知')} source="toast (sonner)">
        <Button variant="outline" onClick={() => toast.success(say('已保存'))}>
          {say('成功')}
        </Button>
        <Button
          variant="outline"
          onClick={() => toast.error(say('未能保存'), { description: say('磁盘已满') })}
        >
          {say('失败')}
        </Button>
      </Piece>
    </>
  );
}
