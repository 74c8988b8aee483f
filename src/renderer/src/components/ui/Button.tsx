import { LoaderCircle } from 'lucide-react'
import { Toolbar } from 'radix-ui'
import { type ComponentProps, type KeyboardEvent, type MouseEvent, type ReactNode, useContext } from 'react'
import { classNames } from './class-names.ts'
import { Tooltip, type TooltipProps } from './Tooltip.tsx'
import { ToolbarContext } from './toolbar-context.ts'

interface ButtonLook {
  variant?: 'primary' | 'secondary' | 'ghost' | 'stop' | 'destructive'
  size?: 'sm' | 'md' | 'lg'
  /** Takes no clicks and shows it, but keeps the focus, which a disabled button would lose. */
  busy?: boolean
}

export interface ButtonProps extends ComponentProps<'button'>, ButtonLook {
  icon?: ReactNode
}

export function Button({
  variant = 'secondary',
  size = 'md',
  busy = false,
  icon,
  className,
  onClick,
  onKeyDown,
  children,
  ...rest
}: ButtonProps) {
  const click = (event: MouseEvent<HTMLButtonElement>) => {
    if (busy) event.preventDefault()
    else onClick?.(event)
  }
  // A held Enter is one click: a button that removes its row hands the focus to the next row's, which would be pressed too.
  const keyDown = (event: KeyboardEvent<HTMLButtonElement>) => {
    if (event.repeat && event.key === 'Enter') event.preventDefault()
    onKeyDown?.(event)
  }
  const button = (
    <button
      type="button"
      {...rest}
      className={classNames('ui-button', className)}
      data-variant={variant}
      data-size={size}
      aria-busy={busy || undefined}
      aria-disabled={busy || rest['aria-disabled']}
      onClick={click}
      onKeyDown={keyDown}
    >
      {busy ? <LoaderCircle aria-hidden className="ui-spinner" /> : icon}
      {children !== undefined && <span className="truncate">{children}</span>}
    </button>
  )
  return useContext(ToolbarContext) ? <Toolbar.Button asChild>{button}</Toolbar.Button> : button
}

export interface IconButtonProps extends Omit<ComponentProps<'button'>, 'children'>, ButtonLook {
  /** The button's name, which its tooltip shows too. */
  label: string
  icon: ReactNode
  shortcut?: string
  tooltipSide?: TooltipProps['side']
}

export function IconButton({
  label,
  icon,
  shortcut,
  tooltipSide,
  variant = 'ghost',
  ...rest
}: IconButtonProps) {
  return (
    <Tooltip content={label} shortcut={shortcut} side={tooltipSide}>
      <Button {...rest} variant={variant} icon={icon} aria-label={label} data-icon-only />
    </Tooltip>
  )
}
