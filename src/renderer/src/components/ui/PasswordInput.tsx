/*
 * A password field with a button at its end that switches between hidden and readable text.
 */
import { Eye, EyeOff } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { IconButton } from './Button.tsx'
import { classNames } from './class-names.ts'
import type { InputProps } from './Input.tsx'

/** For passwords and keys, which the browser should not offer to save. */
export function PasswordInput({ className, ...rest }: InputProps) {
  const { t } = useTranslation('controls')
  // Each newly mounted field starts hidden.
  const [isShown, setShown] = useState(false)
  // The class goes to the frame, the other props to the input. `type` follows the spread, so a
  // caller cannot override what the button has set.
  return (
    <div className={classNames('ui-input', className)}>
      <input
        autoComplete="new-password"
        spellCheck={false}
        {...rest}
        type={isShown ? 'text' : 'password'}
        className={isShown ? 'font-mono' : undefined}
      />
      <IconButton
        size="sm"
        label={isShown ? t('hideText') : t('showText')}
        icon={isShown ? <EyeOff /> : <Eye />}
        disabled={rest.disabled}
        onClick={() => setShown(!isShown)}
      />
    </div>
  )
}
