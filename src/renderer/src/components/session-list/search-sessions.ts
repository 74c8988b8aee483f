import { texts } from '../../locales/texts.ts'
import type { ListedSession } from '../../stores/chat/session-list.ts'
import { shownTitle } from '../../stores/chat/shown-title.ts'

/** The sessions that fit, each with the place in its messages when neither title nor mode has the words. */
export function searchSessions(
  sessions: ListedSession[],
  filter: string,
  places: ReadonlyMap<string, string>,
): Map<string, string | undefined> {
  const query = filter.trim().normalize().toLowerCase()
  const found = new Map<string, string | undefined>()
  for (const { id, title, mode } of sessions) {
    const shown = [shownTitle(title), texts.t(`mode.${mode}`)]
    const isNamed = shown.some((text) => text.normalize().toLowerCase().includes(query))
    if (isNamed || places.has(id)) found.set(id, isNamed ? undefined : places.get(id))
  }
  return found
}
