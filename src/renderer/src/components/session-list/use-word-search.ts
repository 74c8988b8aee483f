import { useEffect, useMemo, useState } from 'react'
import { ipcClient } from '../../base/ipc/ipc-client.ts'

export interface WordSearch {
  /** By conversation: where the words stand in its messages. */
  places: ReadonlyMap<string, string>
  state: 'searching' | 'failed' | 'done'
}

/** A search begins once the user pauses for this long, and not with each letter. */
const PAUSE_MS = 150

const NOTHING: WordSearch & { words: string } = { words: '', places: new Map(), state: 'done' }

/** Asks the host for conversations in whose messages the words stand. */
export function useWordSearch(typed: string): WordSearch {
  const words = typed.trim()
  const [answer, setAnswer] = useState(NOTHING)

  useEffect(() => {
    if (!words) return setAnswer(NOTHING)
    const abort = new AbortController()
    const search = async () => {
      try {
        const found = await ipcClient.invoke('DbService.searchMessages', words, abort.signal)
        const places = new Map(found.map(({ sessionId, snippet }) => [sessionId, snippet]))
        setAnswer({ words, places, state: 'done' })
      } catch (error) {
        if (abort.signal.aborted) return
        console.error('[Search] The messages could not be searched:', error)
        setAnswer({ ...NOTHING, words, state: 'failed' })
      }
    }
    const timer = setTimeout(search, PAUSE_MS)
    return () => {
      clearTimeout(timer)
      abort.abort()
    }
  }, [words])

  return useMemo(() => (answer.words === words ? answer : narrow(answer, words)), [answer, words])
}

/** While new words are searched for, earlier places that still fit stay, so that the list does not jump. */
function narrow({ words: earlier, places }: typeof NOTHING, words: string): WordSearch {
  if (!words) return NOTHING
  const fits = ([, place]: [string, string]) => place.toLowerCase().includes(words.toLowerCase())
  return { places: new Map(earlier ? [...places].filter(fits) : []), state: 'searching' }
}
