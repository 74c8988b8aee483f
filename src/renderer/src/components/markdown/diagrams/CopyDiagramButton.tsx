/*
 * Copies a drawn diagram and shows the outcome in its own icon: busy while the picture is made, a
 * check mark for two seconds, then ready again.
 */
import { Check, ImageDown } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { IconButton } from '../../ui/Button.tsx'
import { copyMermaidToClipboard } from './copy-diagram.ts'

const SHOWN_MS = 2000

export function CopyDiagramButton({ code, svg }: { code: string; svg: string }) {
  const { t } = useTranslation('chat')
  const [state, setState] = useState<'ready' | 'busy' | 'copied'>('ready')

  const copy = async () => {
    setState('busy')
    try {
      // This also resolves when only the diagram's text could be copied, so "copied" covers both.
      // It rejects when writing the text fails too, and then the toast appears.
      await copyMermaidToClipboard(code, svg)
      setState('copied')
      setTimeout(() => setState('ready'), SHOWN_MS)
    } catch (error) {
      console.error('[Mermaid] Copy image failed:', error)
      setState('ready')
      toast.error(t('answer.copyFailed'))
    }
  }
  return (
    <IconButton
      size="sm"
      label={state === 'copied' ? t('answer.diagram.copied') : t('answer.diagram.copyImage')}
      icon={state === 'copied' ? <Check className="text-success" /> : <ImageDown />}
      busy={state === 'busy'}
      disabled={!svg}
      onClick={() => void copy()}
    />
  )
}
