import { Search, X } from 'lucide-react'
import type { ComponentProps, KeyboardEvent, ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { IconButton } from './Button.tsx'
import { classNames } from './class-names.ts'
import { isComposing } from './typing-keys.ts'

export interface SearchInputProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  label: string
  value: string
  onValueChange(value: string): void
  /** Stands before the button that empties the field, such as how many were found. */
  end?: ReactNode
}

/** The first Escape empties the field; only the next one reaches what is around it. */
export function SearchInput({
  label,
  value,
  onValueChange,
  end,
  className,
  onKeyDown,
  ...rest
}: SearchInputProps) {
  const { t } = useTranslation('common')
  const keyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key === 'Escape' && value && !isComposing(event)) {
      event.stopPropagation()
      onValueChange('')
    } else onKeyDown?.(event)
  }
  return (
    <div className={classNames('ui-input', className)}>
      <Search aria-hidden />
      <input
        autoComplete="off"
        spellCheck={false}
        placeholder={label}
        {...rest}
        aria-label={label}
        data-takes-escape={value ? '' : undefined}
        value={value}
        onChange={(event) => onValueChange(event.target.value)}
        onKeyDown={keyDown}
      />
      {end}
      {value && (
        <IconButton
          size="sm"
          label={t('action.clear')}
          icon={<X />}
          tabIndex={-1}
          // Keeps the focus in the field, where the user goes on typing.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => onValueChange('')}
        />
      )}
    </div>
  )
}
