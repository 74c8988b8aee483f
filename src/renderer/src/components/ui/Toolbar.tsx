import { Toolbar as Primitive } from 'radix-ui'
import type { ReactNode } from 'react'
import { classNames } from './class-names.ts'
import { ToolbarContext } from './toolbar-context.ts'

export interface ToolbarProps {
  label: string
  children: ReactNode
  className?: string
}

/** Buttons in it are one stop of the Tab key; the arrow keys walk between them. `<hr />` parts groups. */
export function Toolbar({ label, children, className }: ToolbarProps) {
  return (
    <Primitive.Root aria-label={label} className={classNames('ui-toolbar', className)}>
      <ToolbarContext value={true}>{children}</ToolbarContext>
    </Primitive.Root>
  )
}
