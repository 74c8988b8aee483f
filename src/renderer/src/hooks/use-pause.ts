import { useEffect, useState } from 'react'

const PAUSE_MS = 400

/**
 * True once the keyboard has been still for a moment since the subject appeared: whoever was typing or clicking when
 * it came has noticed it by then, and what they press from now on is meant for it.
 */
export function usePause(subject: string | undefined): boolean {
  const [seen, setSeen] = useState<string>()
  useEffect(() => {
    if (subject === undefined) return
    let timer: ReturnType<typeof setTimeout>
    const wait = () => {
      clearTimeout(timer)
      timer = setTimeout(() => {
        stop()
        setSeen(subject)
      }, PAUSE_MS)
    }
    const stop = () => {
      clearTimeout(timer)
      removeEventListener('keydown', wait, true)
    }
    addEventListener('keydown', wait, true)
    wait()
    return stop
  }, [subject])
  return subject !== undefined && seen === subject
}
