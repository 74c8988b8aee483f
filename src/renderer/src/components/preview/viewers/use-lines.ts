import { Text } from '@codemirror/state'
import { useEffect, useState } from 'react'
import { createPause } from '../../../base/pause.ts'
import type { FileText } from '../file-text.ts'
import { withoutMark } from './line-ends.ts'

/** In letters. The lines of shorter texts are there at once. */
const LONG = 500_000

/** The lines that an editor begins with: those of a long text are found without holding up the page. */
export function useLines(content: FileText): { text: FileText; lines: Text } | undefined {
  const [found, setFound] = useState(() =>
    content.length > LONG ? undefined : { text: content, lines: splitLines(withoutMark(String(content))) },
  )
  const isFound = found !== undefined
  useEffect(() => {
    if (isFound) return
    let isOver = false
    void findLines(withoutMark(String(content))).then((lines) => isOver || setFound({ text: content, lines }))
    return () => {
      isOver = true
    }
  }, [isFound, content])
  return found
}

const splitLines = (text: string) => Text.of(text.split(/\r\n?|\n/))

async function findLines(text: string): Promise<Text> {
  const pause = createPause()
  let lines = Text.empty
  for (let at = 0; at < text.length; ) {
    const end = text.indexOf('\n', at + LONG) + 1 || text.length
    lines = lines.append(splitLines(text.slice(at, end)))
    at = end
    await pause()
  }
  return lines
}
