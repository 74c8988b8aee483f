import { createContext, useContext, useEffect, useState } from 'react'
import { useKeptState } from '../../hooks/use-kept-state.ts'

/** Whether the reader follows the end of the conversation, as the list of messages knows. */
export const FollowsEndContext = createContext<() => boolean>(() => true)

/**
 * Whether the answer was finished when its reader came to it: its steps then stay open. Those of an answer that they saw at
 * work fold once they are done, even quick ones that the page could draw only then.
 */
export const IsStoredContext = createContext(true)

/** The messages that the reader has seen being written, kept until the window closes. */
const watched = new Set<string>()

/**
 * Whether a message counts as finished from the start (see `IsStoredContext`). One that the reader has seen being written
 * never does, so its steps stay folded after a look at another page.
 */
export function useIsStored(messageId: string, isStreaming: boolean): boolean {
  const [isStored] = useState(!isStreaming && !watched.has(messageId))
  useEffect(() => {
    if (isStreaming) watched.add(messageId)
  }, [messageId, isStreaming])
  return isStored
}

/**
 * Whether something is open that opens while it works and folds once it is done. It stays open for a reader who has scrolled
 * up: folding would move what they read, or take it away. With an `id`, its state survives a look at another page.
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
