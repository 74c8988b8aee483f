import { sleep } from '../../base/pause.ts'

/** Of more than ten downloads within a second, browsers save the first ten and say nothing of the others. */
const BETWEEN_MS = 110
let nextAt = 0

/** The browser saves the file among the user's downloads, under another name when there is such a file already. */
export async function offerDownload(name: string, type: string, content: BlobPart[]): Promise<void> {
  const now = performance.now()
  const pause = nextAt - now
  nextAt = Math.max(nextAt, now) + BETWEEN_MS
  if (pause > 0) await sleep(pause)
  const link = document.createElement('a')
  link.href = URL.createObjectURL(new Blob(content, { type }))
  link.download = name
  link.click()
  // The browser reads the address a moment after the click.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}

/** What is left of a title is safe in every file system; one without any Latin letter leaves nothing. */
export function fileNameFor(title: string, fallback: string): string {
  return (
    title
      .replace(/[^a-zA-Z0-9\-_ ]/g, '')
      .slice(0, 50)
      .trim() || fallback
  )
}
