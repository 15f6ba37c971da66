import { tryTo } from '../../../shared/values';

const KEY = 'marigrove:is-drawing';
let drawings = 0;

const forget = () => tryTo(() => localStorage.removeItem(KEY));
window.addEventListener('pagehide', forget); // a stopped window hears nothing

/** Notes a drawing that could stop the window for good. Call the answer when it is done; painting it may take longest. */
export function beginDrawing(): () => void {
  if (++drawings === 1) tryTo(() => localStorage.setItem(KEY, 'true'));
  const end = () => {
    if (--drawings === 0) forget();
  };
  return () => {
    if (document.hidden) end();
    else requestAnimationFrame(() => setTimeout(end));
  };
}

/** Notes a drawing that ends with the next frame. */
export const noteDrawing = (): void => beginDrawing()();

/** Whether a drawing has stopped the window before this start. */
export function wasStopped(): boolean {
  const isNoted = drawings === 0 && tryTo(() => localStorage.getItem(KEY)) === 'true';
  if (isNoted) forget();
  return isNoted;
}
