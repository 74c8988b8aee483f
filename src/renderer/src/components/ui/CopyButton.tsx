import { Check, Copy } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { Button, IconButton } from './Button.tsx'
import { useCopyText } from './use-copy-text.ts'

export interface CopyButtonProps {
  /** A function where making the text takes time. */
  text: string | (() => string)
  /** Where a row of small buttons has no room for words. */
  iconOnly?: boolean
  /** For something that "Copy" alone does not name. */
  label?: string
  disabled?: boolean
}

export function CopyButton({ text, iconOnly, label, disabled }: CopyButtonProps) {
  const { t } = useTranslation(['chat', 'common'])
  const { copied, copy } = useCopyText()
  const isCopied = copied !== undefined
  const look = {
    variant: 'ghost',
    size: 'sm',
    disabled,
    icon: isCopied ? <Check aria-hidden className="text-success" /> : <Copy aria-hidden />,
    onClick: () => void copy(typeof text === 'string' ? text : text()),
  } as const
  const name = isCopied ? t('userMessage.copied') : (label ?? t('action.copy', { ns: 'common' }))
  return iconOnly ? <IconButton {...look} label={name} /> : <Button {...look}>{name}</Button>
}
