import type { DevtoolsSession } from './devtools-pipe';

/** A person's input, or the address of a link that they want to open elsewhere. */
export type Input = 'pointerdown' | 'keydown' | 'Tab' | 'focus' | `${string}:${string}`;

/** An isolated world, so that the page cannot call the binding in it. */
const WORLD = 'marigrove-input';
const BINDING = 'reportInput';

const scriptFor = (inputs: Input[]) => `{
  const report = ({ isTrusted, type, key }) => {
    const input = key === 'Tab' ? key : type;
    if (isTrusted && ${JSON.stringify(inputs)}.includes(input)) ${BINDING}(input);
  };
  for (const type of ['pointerdown', 'keydown', 'focus']) {
    addEventListener(type, report, { capture: true, passive: true });
  }
}`;

/** Reports these inputs of a person in a page or a frame, but neither which keys nor what a script pretends. */
export function watchInput(
  session: DevtoolsSession,
  inputs: Input[],
  report: (input: Input) => void,
  script = '',
): void {
  session.on('Runtime.bindingCalled', ({ name, payload }: { name: string; payload: Input }) => {
    if (name === BINDING) report(payload);
  });
  session.tell('Runtime.addBinding', { name: BINDING, executionContextName: WORLD });
  session.tell('Page.addScriptToEvaluateOnNewDocument', {
    source: scriptFor(inputs) + script,
    worldName: WORLD,
  });
}
