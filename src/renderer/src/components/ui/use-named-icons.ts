/** Icons that are known by their name only, such as that of a conversation. They are many, and loaded when first needed. */
import { createLucideIcon, type LucideIcon } from 'lucide-react'
import { useEffect, useState } from 'react'

type FindIcon = (name: string | undefined) => LucideIcon | undefined

/**
 * An empty icon until the others are loaded: a visible one would change under the eyes of a user who has just opened the
 * window.
 */
const ToCome = createLucideIcon('to-come', [])

let find: FindIcon = (name) => (name ? ToCome : undefined)
let loading: Promise<void> | undefined

/** Finds icons by their names. They are loaded once `isNeeded` is true, which is when there is a name to look for. */
export function useNamedIcons(isNeeded: boolean): FindIcon {
  const [current, setCurrent] = useState(() => find)
  useEffect(() => {
    if (!isNeeded) return
    loading ??= loadWhenIdle().catch((error) => {
      console.error('[Icons] They could not be loaded:', error)
      // Without these icons, every conversation has the icon of its mode.
      find = () => undefined
    })
    void loading.then(() => setCurrent(() => find))
  }, [isNeeded])
  return current
}

/** The icons take nearly a megabyte, for which nobody who opens the window should wait. */
async function loadWhenIdle(): Promise<void> {
  await new Promise((resolve) => requestIdleCallback(resolve, { timeout: 1000 }))
  await load()
}

async function load(): Promise<void> {
  const icons = (await import('./all-icons.ts')) as unknown as Record<string, LucideIcon>
  // "chart-no-axes-combined" is exported as "ChartNoAxesCombined".
  find = (name = '') => icons[name.replace(/(^|-)(\w)/g, (_match, _dash, letter) => letter.toUpperCase())]
}
