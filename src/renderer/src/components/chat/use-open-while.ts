import { createContext, useContext, useState } from 'react'

/** Whether the reader follows the end of the conversation. The list of messages knows. */
export const FollowsEndContext = createContext<() => boolean>(() => true)

/**
 * Whether the answer was finished when its reader came to it: the steps in it stay open. Those of one that they saw
 * at work fold once they are done, also quick ones that the page could draw only then.
 */
export const IsStoredContext = createContext(true)

/**
 * For what is open while it works and folds once it is done. It stays open for a reader who has turned back from the
 * end: folding would move what they read, or take it away.
 */
export function useOpenWhile(isActive: boolean, isOpenAtFirst = false) {
  const followsEnd = useContext(FollowsEndContext)
  const [isOpen, setOpen] = useState(isActive || isOpenAtFirst)
  const [wasActive, setWasActive] = useState(isActive)
  if (isActive !== wasActive) {
    setWasActive(isActive)
    if (isActive || followsEnd()) setOpen(isActive)
  }
  return [isOpen, setOpen] as const
}
