/*
 * Offers a menu on D-Bus, where a panel reads it, draws it and reports the clicks. The handlers of
 * the interface answer from the current items, which set() replaces as a whole before it signals
 * the new revision, so that the panel can fetch the layout again. Clicks come back with the id of
 * an item and are looked up in the same map. Id 0 stands for the menu itself and is never given to
 * an item.
 */
import { defineInterface, Variant, type DefinedInterface } from 'dbus-native';

export type TrayMenu = (TrayMenuItem | 'separator')[];
export interface TrayMenuItem {
  label: string;
  click: () => void;
}

type Properties = Record<string, string>;
/**
 * Has the shape of the D-Bus type (ia{sv}av), so the order of the three parts matters.
 */
type Layout = [id: number, properties: Properties, children: Variant[]];

/** A menu as panels of Linux desktops read it (com.canonical.dbusmenu). */
export function createTrayMenu(first: TrayMenu): { definition: DefinedInterface; set(menu: TrayMenu): void } {
  // A Map keeps the order of insertion, which is the order in which the panel gets the items.
  let items = new Map<number, TrayMenuItem | 'separator'>();
  let revision = 0;
  // Raised before use, so the first item gets 1. After a menu of three entries, the next one
  // starts at 4.
  let lastId = 0;

  const replace = (menu: TrayMenu) => {
    // Ids are never used twice: a click in a menu that was open meanwhile must not hit another item.
    items = new Map(menu.map((item) => [++lastId, item]));
    // The first menu has revision 1, and each later one counts up.
    revision++;
  };
  replace(first);

  // An id that is no longer in the menu gets no properties instead of an error, as a panel may
  // still ask about an old menu.
  const propertiesOf = (id: number): Properties => {
    const item = items.get(id);
    if (id === 0) return { 'children-display': 'submenu' };
    if (item === 'separator') return { type: 'separator' };
    return item ? { label: item.label.replaceAll('_', '__') } : {}; // a single "_" would mark an access key
  };
  // The recursion ends after one level, because only id 0 has children. They are wrapped in
  // variants since the type of the list is "av".
  const layoutOf = (id: number): Layout => [
    id,
    propertiesOf(id),
    id === 0 ? [...items.keys()].map((child) => new Variant('(ia{sv}av)', layoutOf(child))) : [],
  ];
  // Ignores events other than clicks, separators and ids of earlier menus.
  const handle = (id: number, event: string) => {
    const item = items.get(id);
    // Deferred, so that the panel gets its reply first and an error is reported as an uncaught exception.
    if (event === 'clicked' && item && item !== 'separator') setImmediate(() => item.click());
  };

  const definition = defineInterface({
    name: 'com.canonical.dbusmenu',
    properties: {
      Version: { type: 'u', access: 'read', value: 3 },
      TextDirection: { type: 's', access: 'read', value: 'ltr' },
      Status: { type: 's', access: 'read', value: 'normal' },
      IconThemePath: { type: 'as', access: 'read', value: [] },
    },
    signals: {
      ItemsPropertiesUpdated: { args: { updated: 'a(ia{sv})', removed: 'a(ias)' } },
      LayoutUpdated: { args: { revision: 'u', parent: 'i' } },
      ItemActivationRequested: { args: { id: 'i', timestamp: 'u' } },
    },
    methods: {
      GetLayout: {
        in: { parent: 'i', depth: 'i', names: 'as' },
        out: { revision: 'u', layout: '(ia{sv}av)' },
        // Depth and names are ignored: the answer has the full depth and all properties. Revision
        // and layout are read in one go, so they belong together.
        handler: ({ parent }: { parent: number }) => ({ revision, layout: layoutOf(parent) }),
      },
      GetGroupProperties: {
        in: { ids: 'ai', names: 'as' },
        out: { properties: 'a(ia{sv})' },
        // An empty list of ids asks for everything, including the menu itself.
        handler: ({ ids }: { ids: number[] }) =>
          (ids.length > 0 ? ids : [0, ...items.keys()]).map((id) => [id, propertiesOf(id)]),
      },
      GetProperty: {
        in: { id: 'i', name: 's' },
        out: { value: 'v' },
        // The reply must hold a value, so a property that is not set is answered with an empty
        // text.
        handler: ({ id, name }: { id: number; name: string }) =>
          new Variant('s', propertiesOf(id)[name] ?? ''),
      },
      Event: {
        in: { id: 'i', event: 's', data: 'v', timestamp: 'u' },
        handler: ({ id, event }: { id: number; event: string }) => {
          handle(id, event);
          return null;
        },
      },
      EventGroup: {
        in: { events: 'a(isvu)' },
        out: { unknown: 'ai' },
        handler: ({ events }: { events: [number, string][] }) => {
          events.forEach(([id, event]) => handle(id, event));
          // Reports the ids that are not in the menu. If it holds only item 4, events for 0, 1 and
          // 4 give [1].
          return events.map(([id]) => id).filter((id) => id !== 0 && !items.has(id));
        },
      },
      AboutToShow: { in: { id: 'i' }, out: { changed: 'b' }, handler: () => false },
      AboutToShowGroup: {
        in: { ids: 'ai' },
        out: { changed: 'ai', unknown: 'ai' },
        handler: () => ({ changed: [], unknown: [] }),
      },
    },
  });
  return {
    definition,
    set(menu) {
      replace(menu);
      // Has to follow replace(), which sets the new revision. Parent 0 says that the whole menu
      // has changed.
      definition.emit.LayoutUpdated?.(revision, 0);
    },
  };
}
