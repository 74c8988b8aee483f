/** All that the command palette can find, in groups, and the order in which it shows them. */

import { textsOf } from '../../base/api/messages.ts'
import { commandGroups } from '../../features/commands.ts'
import type { commandPalette as texts } from '../../locales/en/layout/command-palette.ts'
import type { Session } from '../../stores/chat/session.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { modes } from '../layout/modes.ts'
import { latestFirst } from '../session-list/arrange-sessions.ts'
import { openSession } from '../session-list/open-session.ts'
import { rateMatch } from '../ui/Command.tsx'
import type { Command } from './command.ts'

/** Of one group; whoever types on finds the others. */
const SHOWN = 100

export interface PaletteItem extends Command {
  id: string
  /** What it is found by, if that is more than its label. */
  words?: string
  session?: Pick<Session, 'pinned' | 'messageCount'>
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

/** The best match first, and its group too. */
export function searchPalette(groups: PaletteGroup[], search: string): PaletteGroup[] {
  const rated = groups.map(({ heading, items }) => {
    const found = items.map((item) => ({ item, rank: rateMatch(item.words ?? item.label, search) }))
    const best = found.filter(({ rank }) => rank > 0).sort((a, b) => b.rank - a.rank)
    return { heading, items: best.slice(0, SHOWN).map(({ item }) => item), rank: best[0]?.rank ?? 0 }
  })
  return rated.filter(({ items }) => items.length > 0).sort((a, b) => b.rank - a.rank)
}

function otherSessions(): PaletteItem[] {
  const { sessions, activeSessionId } = useChatStore.getState()
  return latestFirst(sessions, ({ updatedAt }) => updatedAt)
    .filter(({ id }) => id !== activeSessionId)
    .map((session) => ({
      id: session.id,
      label: session.title,
      icon: modes.find(({ value }) => value === session.mode)?.icon ?? modes[0].icon,
      words: `${session.title} ${beginningOf(session)}`,
      session,
      run: () => openSession(session.id),
    }))
}

/** The first words of the first messages, as far as they are in memory. */
function beginningOf({ messages }: Session): string {
  const pieces: string[] = []
  for (const { content } of messages) {
    pieces.push(...textsOf(content).map((text) => text.slice(0, 200)))
    if (pieces.length >= 5) break
  }
  return pieces.join(' ').slice(0, 500)
}
