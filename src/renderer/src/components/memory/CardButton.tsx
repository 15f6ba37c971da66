import { IconButton, type IconButtonProps } from '../ui/Button';

interface CardButtonProps extends Omit<IconButtonProps, 'onClick'> {
  onClick: () => unknown;
}

/** A button that changes or removes its own row. */
export const CardButton = ({ onClick, ...rest }: CardButtonProps) => (
  <IconButton
    className="size-7 [&>svg]:size-3.5"
    onClick={({ currentTarget }) => void actInRow(currentTarget, onClick)}
    {...rest}
  />
);

/** The focus stays in the row, or goes on to the next one when the row is gone. */
export async function actInRow(control: Element, act: () => unknown): Promise<void> {
  const row = control.closest('li');
  const next = row?.nextElementSibling ?? row?.previousElementSibling;
  await act();
  await nextPaint();
  if (document.activeElement !== document.body) return;
  // The first button edits: a key pressed by mistake does no harm there.
  (row?.isConnected ? row : next)?.querySelector('button')?.focus({ preventScroll: true });
}

const nextPaint = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
