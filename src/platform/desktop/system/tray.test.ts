/*
 * Tests the tray icon from the side of the panel: helpers play a session bus and a panel, and the
 * tests call the item over D-Bus and compare its answers. Each test sets DBUS_SESSION_BUS_ADDRESS
 * before createTray(), which reads it to find the bus. The cases cover a panel that is already
 * there, one that comes later or restarts, and a session that is missing or gets lost.
 */
import { EventEmitter, once } from 'node:events';

import sharp from 'sharp';
import { afterEach, describe, expect, test, vi } from 'vitest';

import { call, menuCall, playPanel } from '../../../../tests/support/played-panel';
import { startSessionBus } from '../../../../tests/support/played-session-bus';
import { createTray } from './tray';

// Otherwise the next test could start with the address of an earlier bus.
afterEach(() => vi.unstubAllEnvs());

/**
 * A single opaque colour with three different parts, so that a wrong order of the bytes shows in
 * any pixel.
 */
const icon = () =>
  sharp({ create: { width: 64, height: 64, channels: 4, background: { r: 10, g: 20, b: 30, alpha: 1 } } })
    .png()
    .toBuffer();

describe.runIf(process.platform === 'linux')('the tray icon', () => {
  test('a panel shows it, its click and its menu work, and both can be changed', async () => {
    const session = await startSessionBus();
    const { bus, registered } = await playPanel(session);
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', session.address);
    // The click handlers emit their own name here, which tells the test which of them ran.
    const done = new EventEmitter();
    const act = (name: string) => () => void done.emit('done', name);

    // Listens before the tray is made, because createTray() registers the item before it returns
    // and once() would miss that.
    const registration = once(registered, 'item');
    const tray = await createTray({
      icon: await icon(),
      tooltip: 'My Notes',
      menu: [
        { label: 'Show my_notes', click: act('show') },
        'separator',
        { label: 'Quit', click: act('quit') },
      ],
      onClick: act('first click'),
    });
    // The name of the item on the bus, to which the calls below are sent.
    const [item] = (await registration) as [string];

    const properties = (await call(bus, item, {
      path: '/StatusNotifierItem',
      interface: 'org.freedesktop.DBus.Properties',
      member: 'GetAll',
      signature: 's',
      body: ['org.kde.StatusNotifierItem'],
    })) as { Title: string; Menu: string; IconPixmap: [number, number, Buffer][] };
    expect(properties).toMatchObject({ Title: 'My Notes', Menu: '/MenuBar', Status: 'Active' });
    const [width, height, pixels] = properties.IconPixmap[0]!;
    // The first picture has the smallest size: 16 × 16 pixels of 4 bytes are 1,024 bytes. Alpha
    // comes first, so red 10, green 20 and blue 30 follow the 255.
    expect([width, height, pixels.length, [...pixels.subarray(0, 4)]]).toEqual([
      16,
      16,
      1024,
      [255, 10, 20, 30],
    ]);

    const layout = async () => menuCall(bus, item, 'GetLayout', 'iias', [0, -1, []]);
    // Revision 1 with the ids 1 to 3. The underscore is doubled, so that the panel shows it as a
    // character.
    expect(await layout()).toEqual([
      1,
      [
        0,
        { 'children-display': 'submenu' },
        [
          [1, { label: 'Show my__notes' }, []],
          [2, { type: 'separator' }, []],
          [3, { label: 'Quit' }, []],
        ],
      ],
    ]);

    // The call is already under way when it is passed in, but the listener is added before the
    // event loop can deliver the click. Waiting for both also makes a failed call fail the test.
    const outcome = async (trigger: Promise<unknown>) => {
      const [[name]] = await Promise.all([once(done, 'done'), trigger]);
      return name as string;
    };
    const activate = () =>
      call(bus, item, {
        path: '/StatusNotifierItem',
        interface: 'org.kde.StatusNotifierItem',
        member: 'Activate',
        signature: 'ii',
        body: [0, 0],
      });
    // The item uses only the id and the kind of event; the variant and the time just fill the
    // signature.
    const choose = (id: number) => menuCall(bus, item, 'Event', 'isvu', [id, 'clicked', ['s', ''], 0]);
    expect(await outcome(choose(3))).toBe('quit');
    expect(await outcome(activate())).toBe('first click');

    // Needs no new export: the exported item calls whatever handler is current at the time of the
    // click.
    tray?.setOnClick(act('second click'));
    tray?.setMenu([{ label: 'Only', click: act('only') }]);
    // The revision has risen to 2, and the new item has id 4 because 1 to 3 are used up.
    expect(await layout()).toEqual([2, [0, { 'children-display': 'submenu' }, [[4, { label: 'Only' }, []]]]]);
    await choose(1); // of the menu that was open meanwhile: must do nothing
    expect(await outcome(choose(4))).toBe('only');
    expect(await outcome(activate())).toBe('second click');

    // A restarted panel gets it again.
    await bus.releaseName('org.kde.StatusNotifierWatcher');
    // Releasing the name and requesting it again looks like a panel that restarts. The bus
    // announces the new owner, and the tray registers the same item under its old name instead of
    // exporting another.
    const again = once(registered, 'item');
    await bus.requestName('org.kde.StatusNotifierWatcher', 0);
    expect(await again).toEqual([item]);

    tray?.destroy();
    // Closing the connection makes the bus drop its names, which the test sees only after a while.
    await vi.waitFor(async () => expect(await bus.listNames()).not.toContain(item), 20_000);
  });

  test('it waits for a panel that starts later', async () => {
    const session = await startSessionBus();
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', session.address);
    // Without a panel the tray is returned all the same, but its item is not exported yet.
    const tray = await createTray({ icon: await icon(), tooltip: 'My Notes', menu: [], onClick() {} });
    // Only stored for now. The later export starts with this menu, so the layout below still has
    // revision 1 and id 1.
    tray?.setMenu([{ label: 'Chosen meanwhile', click() {} }]);
    const { bus, registered } = await playPanel(session);
    const [item] = (await once(registered, 'item')) as [string];
    expect(await menuCall(bus, item, 'GetLayout', 'iias', [0, -1, []])).toEqual([
      1,
      [0, { 'children-display': 'submenu' }, [[1, { label: 'Chosen meanwhile' }, []]]],
    ]);
    tray?.destroy();
  });

  test('without a session there is none, and a lost one does no harm', async () => {
    const options = { icon: await icon(), tooltip: 'My Notes', menu: [], onClick() {} };
    // Without a bus address, sessionBusAddress() falls back to the socket in this folder. A
    // missing folder keeps the test away from the real session of the machine.
    vi.stubEnv('XDG_RUNTIME_DIR', '/missing');
    for (const address of ['', 'unix:path=/missing/bus', 'nonsense']) {
      vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', address);
      expect(await createTray(options)).toBeUndefined();
    }
    const session = await startSessionBus();
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', session.address);
    await playPanel(session);
    const tray = await createTray(options);
    expect(tray?.isInSession()).toBe(true);
    session.stop();
    // The tray learns of the loss only when its stream is destroyed, some time after the bus has
    // stopped.
    await expect.poll(() => tray?.isInSession()).toBe(false);
    // Neither call may throw now; setMenu() skips the signal once the stream is destroyed.
    tray?.setMenu([]);
    tray?.destroy();
  });
});
