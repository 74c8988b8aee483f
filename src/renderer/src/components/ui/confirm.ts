/** Asks the user yes or no from anywhere, also outside components. `ConfirmDialogProvider` shows the question. */
export interface ConfirmOptions {
  title: string
  description?: string
  variant?: 'destructive'
  confirmLabel?: string
  cancelLabel?: string
}

type Ask = (options: ConfirmOptions) => Promise<boolean>
let ask: Ask | undefined

/** True only when the user presses the button that agrees. Without a page to ask in, nobody has agreed. */
export async function confirm(options: ConfirmOptions): Promise<boolean> {
  return ask ? ask(options) : false
}

export function answerConfirmWith(next: Ask | undefined): void {
  ask = next
}
