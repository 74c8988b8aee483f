import { useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { announce } from '../../ui/announce.ts'
import type { arrangeAnswer } from './answer-parts.ts'

/** Has screen readers say each text of an answer once, when it is whole, but none that was there before. */
export function useReadAloud(parts: ReturnType<typeof arrangeAnswer>, isStreaming: boolean): void {
  const { t } = useTranslation('chat')
  const heard = useRef<Set<string>>(undefined)
  useEffect(() => {
    const whole = isStreaming ? parts.slice(0, -1) : parts
    const texts = whole.flatMap((part) => {
      // Failures are not read out here: a notice already tells the user, on any page.
      if (part.kind === 'steps' || part.kind === 'failure') return []
      const { key } = part
      return part.kind === 'cut_off'
        ? { key, text: t(`answer.cutOff.${part.reason}`, { why: part.why }) }
        : { key, text: part.text }
    })
    for (const { key, text } of texts) {
      if (heard.current && !heard.current.has(key)) announce(withoutMarkup(text))
    }
    heard.current = new Set(texts.map(({ key }) => key))
  })
}

/** Read out, the signs of Markdown would only disturb. */
const withoutMarkup = (text: string) =>
  text
    .replaceAll(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replaceAll(/^ *(#+ |> |```.*|[-|: ]+$)/gm, '')
    .replaceAll(/\*\*|`/g, '')
    .trim()
