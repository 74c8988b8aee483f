import { useDeferredValue } from 'react'

/** How many entries are drawn at first: more than the panel has room for. */
const FIRST_ENTRIES = 12

/** A list that shows at once, however long: what is out of sight is drawn right after, and holds nobody up. */
export const useList = <Item>(items: Item[]): Item[] => useDeferredValue(items, items.slice(0, FIRST_ENTRIES))
