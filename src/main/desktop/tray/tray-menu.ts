/** The tray icon's menu, in the protocol by which Linux panels fetch and draw it ("dbusmenu"). */
import type { InterfaceDefinition, Variant } from 'dbus-native'

export interface MenuEntry {
  /** A separator has none. */
  label?: string
  onClick?(): void
}

/**
 * Passed in as a value, since the import above is erased: `tray.ts` loads the library only once it
 * needs the bus.
 */
type VariantClass = typeof Variant

/** Entries are numbered from 1; the menu itself is 0. */
export interface TrayMenu {
  /**
   * Called anew for each request, so labels can change between calls. Ids are positions in this
   * list, so a reordering would send a click to another entry.
   */
  entries(): MenuEntry[]
  /** Grows with each change, by which panels know that they have to draw it again. */
  revision: number
}

export function describeMenu(menu: TrayMenu, Variant: VariantClass): InterfaceDefinition {
  const properties = (id: number): Record<string, Variant> => {
    if (id === 0) return { 'children-display': new Variant('s', 'submenu') }
    // With the entries show, separator, exit, id 2 reads index 1, which has no label and becomes a
    // separator. So does an id past the end.
    const label = menu.entries()[id - 1]?.label
    return label ? { label: new Variant('s', label) } : { type: new Variant('s', 'separator') }
  }
  // The empty list holds the children: no entry has a submenu.
  const layout = (id: number) => [id, properties(id), []]
  const wholeLayout = () => [
    0,
    properties(0),
    menu.entries().map((_, index) => new Variant('(ia{sv}av)', layout(index + 1))),
  ]
  // Other events are dropped, and so are clicks on separators, on unknown ids and on 0, which
  // reads index -1.
  const follow = (id: number, event: string) => {
    if (event === 'clicked') menu.entries()[id - 1]?.onClick?.()
  }

  return {
    name: 'com.canonical.dbusmenu',
    properties: {
      Version: { type: 'u', access: 'read', value: 3 },
      TextDirection: { type: 's', access: 'read', value: 'ltr' },
      Status: { type: 's', access: 'read', value: 'normal' },
      IconThemePath: { type: 'as', access: 'read', value: [] },
    },
    methods: {
      GetLayout: {
        in: { parentId: 'i', recursionDepth: 'i', propertyNames: 'as' },
        out: { revision: 'u', layout: '(ia{sv}av)' },
        // The asked depth and property names are ignored: the tree has one level, and a panel gets
        // all properties.
        handler: ({ parentId }: { parentId: number }) => ({
          revision: menu.revision,
          layout: parentId === 0 ? wholeLayout() : layout(parentId),
        }),
      },
      GetGroupProperties: {
        in: { ids: 'ai', propertyNames: 'as' },
        out: { properties: 'a(ia{sv})' },
        // An empty list asks for everything: three entries give the ids 0, 1, 2 and 3.
        handler: ({ ids }: { ids: number[] }) =>
          (ids.length ? ids : [0, ...menu.entries().map((_, index) => index + 1)]).map((id) => [
            id,
            properties(id),
          ]),
      },
      GetProperty: {
        in: { id: 'i', name: 's' },
        out: { value: 'v' },
        // The reply's type demands a variant, so an unknown name gets an empty text.
        handler: ({ id, name }: { id: number; name: string }) => properties(id)[name] ?? new Variant('s', ''),
      },
      Event: {
        in: { id: 'i', eventId: 's', data: 'v', timestamp: 'u' },
        handler: ({ id, eventId }: { id: number; eventId: string }) => follow(id, eventId),
      },
      EventGroup: {
        in: { events: 'a(isvu)' },
        out: { idErrors: 'ai' },
        handler: ({ events }: { events: [number, string, unknown, number][] }) => {
          // Clicks run in the order sent, and unknown ids are not reported back.
          for (const [id, event] of events) follow(id, event)
          return []
        },
      },
      AboutToShow: { in: { id: 'i' }, out: { needUpdate: 'b' }, handler: () => false },
      AboutToShowGroup: {
        in: { ids: 'ai' },
        out: { updatesNeeded: 'ai', idErrors: 'ai' },
        handler: () => ({ updatesNeeded: [], idErrors: [] }),
      },
    },
    signals: {
      LayoutUpdated: { args: { revision: 'u', parent: 'i' } },
      ItemsPropertiesUpdated: { args: { updated: 'a(ia{sv})', removed: 'a(ias)' } },
    },
  }
}
