import { AlertDialog } from 'radix-ui'
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button } from './Button.tsx'
import { answerConfirmWith, type ConfirmOptions } from './confirm.ts'
import { useDialogLayer } from './use-dialog-layer.ts'

interface Question extends ConfirmOptions {
  settle(answer: boolean): void
}

/** Mounted once. Questions that come together are asked one after the other. */
export function ConfirmDialogProvider() {
  const { t } = useTranslation('common')
  const [questions, setQuestions] = useState<Question[]>([])
  const open = useRef<Question[]>([])
  const question = questions[0]
  const layer = useDialogLayer(question !== undefined)
  // While the dialog fades out it goes on showing what it asked.
  const [shown, setShown] = useState(question)
  if (question && question !== shown) setShown(question)

  useEffect(() => {
    answerConfirmWith((options) => {
      return new Promise((settle) => {
        open.current = [...open.current, { ...options, settle }]
        setQuestions(open.current)
      })
    })
    return () => {
      answerConfirmWith(undefined)
      for (const { settle } of open.current) settle(false)
      open.current = []
    }
  }, [])

  const answer = (agreed: boolean) => {
    const [first, ...others] = open.current
    first?.settle(agreed)
    open.current = others
    setQuestions(others)
  }

  return (
    <AlertDialog.Root open={question !== undefined} onOpenChange={(isOpen) => isOpen || answer(false)}>
      <AlertDialog.Portal>
        <AlertDialog.Overlay className="ui-scrim" />
        <AlertDialog.Content
          className="ui-dialog"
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
              onClick={(event) => event.detail < 2 && answer(true)}
            >
              {shown?.confirmLabel ?? t('action.confirm')}
            </Button>
          </div>
        </AlertDialog.Content>
      </AlertDialog.Portal>
    </AlertDialog.Root>
  )
}
