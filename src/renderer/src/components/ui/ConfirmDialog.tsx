/*
 * Draws one question at a time as an alert dialog and reports the answer as a boolean. Whether it
 * is open depends on `question` alone, so it closes only once the parent takes the question away
 * in response to `onAnswer`. A copy of the last question supplies the texts, as the prop is
 * already gone while the dialog fades out.
 */
import { AlertDialog } from 'radix-ui'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button } from './Button.tsx'
import type { ConfirmOptions } from './confirm.ts'
import { useDialogLayer } from './use-dialog-layer.ts'

interface ConfirmDialogProps {
  /** Open as long as there is one. */
  question: ConfirmOptions | undefined
  onAnswer(agreed: boolean): void
}

/** Shows the questions that are asked with `confirm`. */
export function ConfirmDialog({ question, onAnswer }: ConfirmDialogProps) {
  const { t } = useTranslation('common')
  const layer = useDialogLayer(question !== undefined)
  // While the dialog fades out, it still shows its question.
  const [shown, setShown] = useState(question)
  // Setting state while rendering makes React render again at once, before anything old is shown.
  // The comparison ends this after one round, and an undefined question leaves the copy as it is.
  if (question && question !== shown) setShown(question)

  // Cancel and Escape arrive here as a close and count as no. The agreeing button is deliberately
  // a plain one: `AlertDialog.Action` would also ask to close, and this second answer would refuse
  // the next waiting question. Its click count is 0 from the keyboard and 1 for a single click, so
  // both agree.
  return (
    <AlertDialog.Root open={question !== undefined} onOpenChange={(isOpen) => isOpen || onAnswer(false)}>
      <AlertDialog.Portal>
        <AlertDialog.Overlay className="ui-scrim">
          <AlertDialog.Content
            className="ui-dialog"
            data-holds-keys
            data-size="sm"
            {...(shown?.description ? {} : { 'aria-describedby': undefined })}
            {...layer}
          >
            <div className="min-h-0 overflow-y-auto px-5 pt-5 pb-4">
              <AlertDialog.Title className="text-base font-semibold">{shown?.title}</AlertDialog.Title>
              {shown?.description && (
                <AlertDialog.Description className="mt-1.5 whitespace-pre-line text-ink-soft">
                  {shown.description}
                </AlertDialog.Description>
              )}
            </div>
            <div className="ui-dialog-footer">
              <AlertDialog.Cancel asChild>
                <Button>{shown?.cancelLabel ?? t('action.cancel')}</Button>
              </AlertDialog.Cancel>
              <Button
                variant={shown?.variant ?? 'primary'}
                // The second half of a double click would answer a question that nobody has read.
                onClick={(event) => event.detail < 2 && onAnswer(true)}
              >
                {shown?.confirmLabel ?? t('action.confirm')}
              </Button>
            </div>
          </AlertDialog.Content>
        </AlertDialog.Overlay>
      </AlertDialog.Portal>
    </AlertDialog.Root>
  )
}
