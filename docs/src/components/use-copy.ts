'use client'
import { useEffect, useRef, useState } from 'react'

export type Outcome = 'copied' | 'failed'

/** Copies a text, which may first have to be fetched, and tells for two seconds what came of it. */
export function useCopy(read: () => string | Promise<string>) {
  const [outcome, setOutcome] = useState<Outcome>()
  const [isReading, setReading] = useState(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])

  const copy = async () => {
    setReading(true)
    const result = await write(read).then(
      (): Outcome => 'copied',
      (): Outcome => 'failed',
    )
    setReading(false)
    setOutcome(result)
    clearTimeout(timer.current)
    timer.current = setTimeout(() => setOutcome(undefined), 2000)
  }
  return { copy, outcome, isReading }
}

async function write(read: () => string | Promise<string>) {
  const text = read()
  if (typeof text === 'string') return navigator.clipboard.writeText(text)
  // Some browsers let a page write only right after the click, and so want the promise of a text.
  const blob = text.then((found) => new Blob([found], { type: 'text/plain' }))
  await navigator.clipboard.write([new ClipboardItem({ 'text/plain': blob })])
}
