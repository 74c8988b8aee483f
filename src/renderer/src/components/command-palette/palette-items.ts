/** All that the command palette can find, in groups, and the order in which it shows them. */

import { commandGroups } from '../../features/commands.ts'
import type { commandPalette as texts } from '../../locales/en/layout/command-palette.ts'
import type { Session } from '../../stores/chat/session.ts'
import { shownTitle } from '../../stores/chat/shown-title.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { modes } from '../layout/modes.ts'
import { sessionOnScreen } from '../layout/session-on-screen.ts'
import { latestFirst } from '../session-list/arrange-sessions.ts'
import { openSession } from '../session-list/open-session.ts'
import { rateMatch } from '../ui/Command.tsx'
import type { Command } from './command.ts'

/** The most items shown per group; typing on finds the others. */
const SHOWN = 100

export interface PaletteItem extends Command {
  id: string
  session?: Pick<Session, 'pinned' | 'messageCount'>
  /** Where the searched words stand in the conversation's messages, if it was found by them. */
  place?: string
}

export interface PaletteGroup {
  heading: keyof typeof texts
  items: PaletteItem[]
}

export function readPalette(): PaletteGroup[] {
  const commands = commandGroups.map(({ heading, list }) => ({
    heading,
    items: list().map((command) => ({ ...command, id: `${heading} ${command.label}` })),
  }))
  return [...commands, { heading: 'sessionsGroup', items: otherSessions() }]
}

/** Conversations that are found by their messages stand behind whatever has a fitting name. */
const RANK_OF_PLACE = Number.MIN_VALUE

/** The best match first, and its group too. */
export function searchPalette(
  groups: PaletteGroup[],
  search: string,
  places: ReadonlyMap<string, string>,
): PaletteGroup[] {
  const rated = groups.map(({ heading, items }) => {
    const found = items.map((item) => {
      const rank = rateMatch(item.label, search)
      const isNamed = item.label.toLowerCase().includes(search.trim().toLowerCase())
      const place = isNamed ? undefined : places.get(item.id)
      if (!place) return { item, rank }
      return {
        item: { ...item, place, run: () => openSession(item.id, search.trim()) },
        rank: rank || RANK_OF_PLACE,
      }
    })
    const best = found.filter(({ rank }) => rank > 0).sort((a, b) => b.rank - a.rank)
    return { heading, items: best.slice(0, SHOWN).map(({ item }) => item), rank: best[0]?.rank ?? 0 }
  })
  return rated.filter(({ items }) => items.length > 0).sort((a, b) => b.rank - a.rank)
}

function otherSessions(): PaletteItem[] {
  const shown = sessionOnScreen()
  return latestFirst(useChatStore.getState().sessions, ({ updatedAt }) => updatedAt)
    .filter(({ id }) => id !== shown?.id)
    .map((session) => ({
      id: session.id,
      label: shownTitle(session.title),
      icon: modes.find(({ value }) => value === session.mode)?.icon ?? modes[0].icon,
      session,
      run: () => openSession(session.id),
    }))
}
