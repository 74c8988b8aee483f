'use client'
import { Moon, Sun } from 'lucide-react'

/** Switches between light and dark. Until the first click the site follows the system. */
export function ThemeButton({ label }: { label: string }) {
  const change = () => {
    const { classList } = document.documentElement
    const isDark =
      classList.contains('dark') ||
      (!classList.contains('light') && matchMedia('(prefers-color-scheme: dark)').matches)
    const theme = isDark ? 'light' : 'dark'
    classList.remove('light', 'dark')
    classList.add(theme)
    try {
      localStorage.setItem('zenthari-theme', theme)
    } catch {
      // If the browser stores nothing, the chosen theme lasts until the next reload.
    }
  }
  return (
    <button
      type="button"
      className="ui-button site-theme needs-scripts"
      data-variant="ghost"
      data-icon-only
      title={label}
      aria-label={label}
      onClick={change}
    >
      <Sun aria-hidden className="light-only" />
      <Moon aria-hidden className="dark-only" />
    </button>
  )
}
