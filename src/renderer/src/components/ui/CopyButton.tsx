import { Check, Copy } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { Button, IconButton } from './Button.tsx'

export interface CopyButtonProps {
  text: string
  /** Where a row of small buttons has no room for words. */
  iconOnly?: boolean
  /** When it copies something that "Copy" does not tell. */
  label?: string
  className?: string
}

const SHOWN_MS = 2000

export function CopyButton({ text, iconOnly, label, className }: CopyButtonProps) {
  const { t } = useTranslation(['chat', 'common'])
  const [isCopied, setCopied] = useState(false)

  const copy = async () => {
    setCopied(true)
    try {
      await navigator.clipboard.writeText(text)
      setTimeout(() => setCopied(false), SHOWN_MS)
    } catch {
      setCopied(false)
      toast.error(t('answer.copyFailed'))
    }
  }
  const look = {
    variant: 'ghost',
    size: 'sm',
    icon: isCopied ? <Check aria-hidden className="text-success" /> : <Copy aria-hidden />,
    className,
    onClick: () => void copy(),
  } as const
  const name = isCopied ? t('userMessage.copied') : (label ?? t('action.copy', { ns: 'common' }))
  return iconOnly ? <IconButton {...look} label={name} /> : <Button {...look}>{name}</Button>
}
