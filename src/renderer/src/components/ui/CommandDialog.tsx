import { Dialog } from 'radix-ui'
import { CommandList, type CommandListProps } from './Command.tsx'
import { useDialogLayer } from './use-dialog-layer.ts'

export interface CommandDialogProps extends CommandListProps {
  open: boolean
  onOpenChange(open: boolean): void
}

/** A searched list in the upper middle of the window, such as the command palette. */
export function CommandDialog({ open, onOpenChange, ...list }: CommandDialogProps) {
  const layer = useDialogLayer(open)
  return (
    <Dialog.Root open={open} onOpenChange={onOpenChange}>
      <Dialog.Portal>
        <Dialog.Overlay className="ui-scrim" />
        <Dialog.Content
          className="ui-dialog"
          data-size="md"
          data-placement="top"
          aria-describedby={undefined}
          {...layer}
        >
          <Dialog.Title className="sr-only">{list.label}</Dialog.Title>
          <CommandList {...list} />
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  )
}
