import { createContext, useContext, useEffect, useState } from 'react'
import { useKeptState } from '../../hooks/use-kept-state.ts'

/** Whether the reader follows the end of the conversation. The list of messages knows. */
export const FollowsEndContext = createContext<() => boolean>(() => true)

/**
 * Whether the answer was finished when its reader came to it: the steps in it stay open. Those of one that they saw
 * at work fold once they are done, also quick ones that the page could draw only then.
 */
export const IsStoredContext = createContext(true)

/** The messages that were seen at work. For as long as the window lives. */
const watched = new Set<string>()

/** Whoever comes back from another page finds folded what has folded before their eyes. */
export function useIsStored(messageId: string, isStreaming: boolean): boolean {
  const [isStored] = useState(!isStreaming && !watched.has(messageId))
  useEffect(() => {
    if (isStreaming) watched.add(messageId)
  }, [messageId, isStreaming])
  return isStored
}

/**
 * For what is open while it works and folds once it is done. It stays open for a reader who has turned back from the
 * end: folding would move what they read, or take it away. With an `id` it is found as it was left, also after a look at
 * another page.
 */
export function useOpenWhile(isActive: boolean, isOpenAtFirst = false, id?: string) {
  const followsEnd = useContext(FollowsEndContext)
  const [isOpen, setOpen] = useKeptState(id && `open ${id}`, isActive || isOpenAtFirst)
  const [wasActive, setWasActive] = useState(isActive)
  if (isActive !== wasActive) {
    setWasActive(isActive)
    if (isActive || followsEnd()) setOpen(isActive)
  }
  return [isOpen, setOpen] as const
}
