import { Dialog } from 'radix-ui'
import { CommandList, type CommandListProps } from './Command.tsx'
import { useDialogLayer } from './use-dialog-layer.ts'

export interface CommandDialogProps extends CommandListProps {
  /** Read out when the dialog opens, and not shown. */
  title?: string
  description?: string
  open: boolean
  onOpenChange(open: boolean): void
}

/** A searched list in the upper middle of the window, such as the command palette. */
export function CommandDialog({ open, onOpenChange, title, description, ...list }: CommandDialogProps) {
  const layer = useDialogLayer(open)
  return (
    <Dialog.Root open={open} onOpenChange={onOpenChange}>
      <Dialog.Portal>
        <Dialog.Overlay className="ui-scrim">
          <Dialog.Content
            className="ui-dialog"
            data-size="md"
            data-placement="top"
            {...(description ? {} : { 'aria-describedby': undefined })}
            {...layer}
          >
            <Dialog.Title className="sr-only">{title ?? list.label}</Dialog.Title>
            {description && <Dialog.Description className="sr-only">{description}</Dialog.Description>}
            <CommandList {...list} />
          </Dialog.Content>
        </Dialog.Overlay>
      </Dialog.Portal>
    </Dialog.Root>
  )
}
