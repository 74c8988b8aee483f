import { Toolbar as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { classNames } from './class-names.ts'
import { ToolbarContext } from './toolbar-context.ts'

/** Buttons in it are one stop of the Tab key; the arrow keys walk between them. `<hr />` parts groups. */
export function Toolbar({
  className,
  children,
  ...rest
}: ComponentProps<typeof Primitive.Root> & { 'aria-label': string }) {
  return (
    <Primitive.Root {...rest} className={classNames('ui-toolbar', className)}>
      <ToolbarContext value={true}>{children}</ToolbarContext>
    </Primitive.Root>
  )
}
