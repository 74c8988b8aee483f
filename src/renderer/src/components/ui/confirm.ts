/** Asks the user yes or no from anywhere, also outside components. `ConfirmDialogProvider` shows the question. */
export type ConfirmOptions = {
  title: string
  description?: string
  cancelLabel?: string
} & (
  | { variant?: undefined; confirmLabel?: string }
  // Where something would be lost, the button names what it does.
  | { variant: 'destructive'; confirmLabel: string }
)

type Ask = (options: ConfirmOptions) => Promise<boolean>
let ask: Ask | undefined
const first = Promise.withResolvers<Ask>()

/**
 * True only when the user presses the button that agrees. Without a page to ask in, nobody has agreed. The dialog is loaded
 * after the first screen, and a question that comes earlier waits for it.
 */
export async function confirm(options: ConfirmOptions): Promise<boolean> {
  if (!globalThis.document) return false
  return (ask ?? (await first.promise))(options)
}

export function answerConfirmWith(next: Ask | undefined): void {
  ask = next
  if (next) first.resolve(next)
}
