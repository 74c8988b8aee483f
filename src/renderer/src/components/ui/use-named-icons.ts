/** Icons that are known by their name only, such as that of a conversation. They are many, and loaded when first needed. */
import { createLucideIcon, type LucideIcon } from 'lucide-react'
import { useEffect, useState } from 'react'

type FindIcon = (name: string | undefined) => LucideIcon | undefined

/** Another one in their place would change under the eyes of whoever has just opened the window. */
const ToCome = createLucideIcon('to-come', [])

let find: FindIcon = (name) => (name ? ToCome : undefined)
let loading: Promise<void> | undefined

/** `isNeeded` once there is a name to look for. */
export function useNamedIcons(isNeeded: boolean): FindIcon {
  const [current, setCurrent] = useState(() => find)
  useEffect(() => {
    if (!isNeeded) return
    loading ??= loadWhenIdle().catch((error) => {
      console.error('[Icons] They could not be loaded:', error)
      // Then every conversation has the icon of its mode.
      find = () => undefined
    })
    void loading.then(() => setCurrent(() => find))
  }, [isNeeded])
  return current
}

/** They are nearly a megabyte, for which nobody waits who opens the window. */
async function loadWhenIdle(): Promise<void> {
  await new Promise((resolve) => requestIdleCallback(resolve, { timeout: 1000 }))
  await load()
}

async function load(): Promise<void> {
  const icons = (await import('./all-icons.ts')) as unknown as Record<string, LucideIcon>
  // "chart-no-axes-combined" is exported as "ChartNoAxesCombined".
  find = (name = '') => icons[name.replace(/(^|-)(\w)/g, (_match, _dash, letter) => letter.toUpperCase())]
}
