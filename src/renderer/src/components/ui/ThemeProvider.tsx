/*
 * Decides between light and dark and puts the result as a class on the root element. The choice
 * lives in a store outside of React, filled from local storage, so `chooseTheme` works from
 * anywhere. `ThemeProvider` joins it with the default and the system's setting, applies the
 * outcome and hands it to `useTheme`.
 */
import {
  createContext,
  type ReactNode,
  useContext,
  useLayoutEffect,
  useMemo,
  useSyncExternalStore,
} from 'react'
import { create } from 'zustand'

export type Theme = 'light' | 'dark' | 'system'

interface ThemeChoice {
  theme: Theme
  /** The theme that is on the screen, also when `theme` follows the system. */
  resolvedTheme: 'light' | 'dark'
  setTheme(theme: Theme): void
}

/** `public/first-paint.js` reads it before the page starts. */
const STORAGE_KEY = 'zenthari-theme'

const ThemeContext = createContext<ThemeChoice | null>(null)

export function useTheme(): ThemeChoice {
  const choice = useContext(ThemeContext)
  if (!choice) throw new Error('useTheme needs a ThemeProvider above it.')
  return choice
}

/**
 * Storage is read once, when the module loads; later changes come through `chooseTheme`.
 */
const useChoice = create(() => ({ chosen: readChoice() }))

export function chooseTheme(chosen: Theme): void {
  localStorage.setItem(STORAGE_KEY, chosen)
  useChoice.setState({ chosen })
}

/** The theme on the screen, for code outside of components. Components use `useTheme`. */
export const getResolvedTheme = () => (document.documentElement.classList.contains('dark') ? 'dark' : 'light')

/** The user's last choice holds; `defaultTheme` counts only until there is one. */
export function ThemeProvider({ defaultTheme, children }: { defaultTheme: Theme; children: ReactNode }) {
  const { chosen } = useChoice()
  const systemIsDark = useSyncExternalStore(watchSystem, () => darkSystem().matches)
  const theme = chosen ?? defaultTheme
  // With "system" and a dark system this gives "dark"; a choice of "light" ignores the system.
  const resolvedTheme = theme === 'system' ? (systemIsDark ? 'dark' : 'light') : theme

  // A layout effect runs before the browser paints, so the new theme is not preceded by a frame in
  // the old one.
  useLayoutEffect(() => applyTheme(resolvedTheme), [resolvedTheme])

  const choice = useMemo(() => ({ theme, resolvedTheme, setTheme: chooseTheme }), [theme, resolvedTheme])
  return <ThemeContext value={choice}>{children}</ThemeContext>
}

/**
 * Anything but the three known words counts as no choice, so that the default applies.
 */
function readChoice(): Theme | undefined {
  const stored = localStorage.getItem(STORAGE_KEY)
  return stored === 'light' || stored === 'dark' || stored === 'system' ? stored : undefined
}

function darkSystem() {
  return matchMedia('(prefers-color-scheme: dark)')
}

function watchSystem(onChange: () => void) {
  const query = darkSystem()
  query.addEventListener('change', onChange)
  return () => query.removeEventListener('change', onChange)
}

function applyTheme(theme: 'light' | 'dark') {
  const root = document.documentElement
  if (root.classList.contains(theme)) return
  root.dataset.switchingTheme = ''
  root.classList.remove('light', 'dark')
  root.classList.add(theme)
  // Reading the height forces the browser to work out the styles while the attribute is still set.
  // Without it, setting and deleting the attribute would have no effect.
  void root.offsetHeight
  delete root.dataset.switchingTheme
}
