import { ChevronDown } from 'lucide-react'
import { Button, type ButtonProps } from '../../ui/Button.tsx'
import { classNames } from '../../ui/class-names.ts'
import { Tooltip } from '../../ui/Tooltip.tsx'

export interface ToolButtonProps extends ButtonProps {
  hint: string
  /** The button opens a menu, and has an arrow that says so. */
  opens?: boolean
}

/** A button of the composer's toolbar, with its state in words where it has one. */
export function ToolButton({ hint, opens, className, children, ...rest }: ToolButtonProps) {
  const hasWords = Boolean(children) || opens
  return (
    <Tooltip content={hint}>
      <Button
        {...rest}
        variant="ghost"
        className={classNames('composer-tool', className)}
        data-icon-only={hasWords ? undefined : ''}
      >
        {hasWords && (
          <>
            {children && <span className="truncate">{children}</span>}
            {opens && <ChevronDown aria-hidden />}
          </>
        )}
      </Button>
    </Tooltip>
  )
}
