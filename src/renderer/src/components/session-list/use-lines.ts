/**
 * The lines of the list, of which only those in sight are drawn: a thousand conversations open as fast as one. The row with
 * the keyboard's focus is always drawn, or scrolling would take the focus away.
 */
import { defaultRangeExtractor, type Range, useVirtualizer } from '@tanstack/react-virtual'
import { type FocusEvent, type KeyboardEvent, useCallback, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { ListedSession } from '../../stores/chat/session-list.ts'
import type { SessionGroup } from './arrange-sessions.ts'

type Line = { height: number } & (
  | { heading: SessionGroup['label']; session?: undefined }
  | { heading?: undefined; session: ListedSession }
)

const HEADING = 32
const ROW = 28
const ROW_WITH_SNIPPET = 42
/** Rows that are drawn beyond the edge, so that scrolling shows no gap. */
const OVERSCAN = 8

export function useLines(
  groups: SessionGroup[],
  found: Map<string, string | undefined> | undefined,
  activeId: string | null,
) {
  const area = useRef<HTMLDivElement>(null)
  const [focusedId, setFocusedId] = useState<string>()

  const lines = useMemo(
    () =>
      groups.flatMap(({ label, sessions }): Line[] => [
        ...(groups.length > 1 ? [{ heading: label, height: HEADING }] : []),
        ...sessions.map((session) => ({ session, height: found?.get(session.id) ? ROW_WITH_SNIPPET : ROW })),
      ]),
    [groups, found],
  )
  const indexOf = (id: string | null | undefined) =>
    id ? lines.findIndex(({ session }) => session?.id === id) : -1
  const firstRow = lines.findIndex(({ session }) => session)
  /** The line where the keyboard enters the list. */
  const entry = [focusedId, activeId].map(indexOf).find((index) => index >= 0) ?? firstRow

  const virtualizer = useVirtualizer({
    count: lines.length,
    overscan: OVERSCAN,
    getScrollElement: () => area.current,
    estimateSize: (index) => lines[index]?.height ?? ROW,
    // The virtualizer asks for all heights again when it gets a new function, so it gets one only when the lines change.
    getItemKey: useCallback(
      (index: number) => lines[index]?.heading ?? lines[index]?.session?.id ?? index,
      [lines],
    ),
    rangeExtractor: (range: Range) =>
      [...new Set([...defaultRangeExtractor(range), ...(entry < 0 ? [] : [entry])])].sort((a, b) => a - b),
  })

  const focusRow = (id: string) => {
    flushSync(() => setFocusedId(id))
    area.current?.querySelector<HTMLElement>(`[data-session="${CSS.escape(id)}"] button`)?.focus()
  }

  const walk = (event: KeyboardEvent<HTMLElement>) => {
    const step = STEPS[event.key]
    if (!step || event.ctrlKey || event.metaKey || event.target instanceof HTMLInputElement) return
    event.preventDefault()
    const ids = lines.flatMap(({ session }) => session?.id ?? [])
    const next = ids[step(ids.indexOf(readSessionId(event.target) ?? ''), ids.length)]
    if (next) focusRow(next)
  }

  /** The conversations of bots are the last group, and may be a thousand rows away. */
  const botsAt = lines.findIndex(({ heading }) => heading === 'pluginSessions')
  const botsStart = useMemo(
    () => lines.slice(0, botsAt).reduce((sum, { height }) => sum + height, HEADING),
    [lines, botsAt],
  )
  const { scrollOffset, scrollRect } = virtualizer
  const isBelow = scrollRect && botsStart > (scrollOffset ?? 0) + scrollRect.height

  return {
    area,
    /** Scrolls to the conversation on screen where it is out of sight. */
    showActive: () => virtualizer.scrollToIndex(indexOf(activeId), { align: 'auto' }),
    groupBelow:
      botsAt > 0 && isBelow
        ? {
            count: lines.length - botsAt - 1,
            show: () => virtualizer.scrollToIndex(botsAt, { align: 'start' }),
          }
        : undefined,
    height: virtualizer.getTotalSize(),
    entryId: lines[entry]?.session?.id,
    shown: virtualizer.getVirtualItems().flatMap(({ index, start }) => {
      const line = lines[index]
      return line ? { ...line, start } : []
    }),
    keys: {
      onKeyDown: walk,
      onFocus: ({ target }: FocusEvent) => setFocusedId(readSessionId(target)),
    },
  }
}

const STEPS: Record<string, (index: number, count: number) => number> = {
  ArrowDown: (index, count) => Math.min(index + 1, count - 1),
  ArrowUp: (index) => Math.max(index - 1, 0),
  Home: () => 0,
  End: (_index, count) => count - 1,
}

export function readSessionId(target: EventTarget): string | undefined {
  return target instanceof Element
    ? target.closest<HTMLElement>('[data-session]')?.dataset.session
    : undefined
}
