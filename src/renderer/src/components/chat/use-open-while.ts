import { createContext, useContext, useState } from 'react'

/** Whether the reader follows the end of the conversation. The list of messages knows. */
export const FollowsEndContext = createContext<() => boolean>(() => true)

/**
 * For what is open while it works and folds once it is done. It stays open for a reader who has turned back from the
 * end: folding would move what they read, or take it away.
 */
export function useOpenWhile(isActive: boolean, isOpenAtFirst = isActive) {
  const followsEnd = useContext(FollowsEndContext)
  const [isOpen, setOpen] = useState(isOpenAtFirst)
  const [wasActive, setWasActive] = useState(isActive)
  if (isActive !== wasActive) {
    setWasActive(isActive)
    if (isActive || followsEnd()) setOpen(isActive)
  }
  return [isOpen, setOpen] as const
}
