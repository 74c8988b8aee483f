'use client'
import { useCopy } from '../use-copy.ts'
import { CopyIcon } from './CopyIcon.tsx'

/** Page texts that were fetched already: copying them again needs no request. */
const texts = new Map<string, string>()

async function fetchText(address: string) {
  const answer = await fetch(address)
  // `fetch` also resolves for an answer such as 404, so without this check an error page would be
  // stored and copied as the text.
  if (answer.status !== 200) throw new Error(`${address}: ${answer.status}`)
  const text = await answer.text()
  // Only a text that was read to its end gets here, so after a failure the next click asks again.
  texts.set(address, text)
  return text
}

export function CopyMarkdown({ address }: { address: string }) {
  // A stored text is handed over at once, otherwise a promise of it. The button is disabled while
  // `isReading` holds.
  const { copy, outcome, isReading } = useCopy(() => texts.get(address) ?? fetchText(address))
  return (
    <button
      type="button"
      className="ui-button needs-scripts"
      data-variant="secondary"
      disabled={isReading}
      onClick={copy}
    >
      <CopyIcon outcome={outcome} />
      <span aria-live="polite">{outcome === 'failed' ? 'Copy failed' : 'Copy Markdown'}</span>
    </button>
  )
}
