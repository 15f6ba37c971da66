import type { ElementHandle } from 'puppeteer-core';

import type { App } from './app';
import { pressKeys } from './press-keys';

const CONTROLS = 'button, a, [role=button], [role=tab], [role=option], [role=treeitem], [role=menuitem]';

/**
 * Walks through the screens by accessible names to click, one after the other. "…:2" clicks with the right button, and
 * "Control+k" and "Escape" press keys.
 */
export function walkScreens(app: App) {
  /** Clicks on what has a name that begins like this, except in the rail. */
  async function click(name: string, button: 'left' | 'right'): Promise<void> {
    const find = `[...document.querySelectorAll('${CONTROLS}')].find((control) =>
      control.checkVisibility() && !control.closest('#root nav:not(main nav)') &&
      [control.ariaLabel, control.innerText].some((label) => label?.trim().startsWith(${JSON.stringify(name)})))`;
    const found = await app.page.waitForFunction(find, { timeout: 10_000 });
    await (found as ElementHandle).click({ button });
  }

  /** Waits until the page has not changed for a moment: what is still loading or moving is not judged. */
  const settle = () =>
    app.page.evaluate(`new Promise((resolve) => {
      let timer = setTimeout(resolve, 150);
      const observer = new MutationObserver(() => {
        clearTimeout(timer);
        timer = setTimeout(resolve, 150);
      });
      observer.observe(document, { subtree: true, childList: true, attributes: true, characterData: true });
      setTimeout(resolve, 3000); // something moves for ever
    })`);

  return {
    settle,
    async open(view: string): Promise<void> {
      await app.page.goto(`http://app.localhost/?view=${view}`);
      await app.page.locator('main').wait();
      await settle();
    },
    async take(step: string): Promise<void> {
      const [name = '', button] = step.split(':');
      if (name === 'Escape' || name.startsWith('Control+')) await pressKeys(app.page, [name]);
      else await click(name, button === '2' ? 'right' : 'left');
      await settle();
    },
  };
}
