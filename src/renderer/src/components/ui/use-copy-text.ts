import { useState } from 'react'
import { toast } from 'sonner'
import { texts } from '../../locales/texts.ts'

/** Copies texts to the clipboard. `copied` is the last one for a moment, so that whoever has copied it sees a sign. */
export function useCopyText(shownMs = 2000) {
  const [copied, setCopied] = useState<string>()

  const copy = async (text: string) => {
    setCopied(text)
    try {
      await navigator.clipboard.writeText(text)
      setTimeout(() => setCopied((current) => (current === text ? undefined : current)), shownMs)
    } catch {
      setCopied(undefined)
      toast.error(texts.t('answer.copyFailed', { ns: 'chat' }))
    }
  }
  return { copied, copy }
}
