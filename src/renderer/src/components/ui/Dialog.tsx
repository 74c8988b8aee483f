import { X } from 'lucide-react'
import { Dialog as Primitive } from 'radix-ui'
import { type FormEvent, type ReactNode, useRef } from 'react'
import { flushSync } from 'react-dom'
import { useTranslation } from 'react-i18next'
import type { Tone } from './Badge.tsx'
import { IconButton } from './Button.tsx'
import { classNames } from './class-names.ts'
import { useDialogLayer } from './use-dialog-layer.ts'

export interface DialogProps {
  open: boolean
  onOpenChange(open: boolean): void
  title: string
  /** Before the title, in the colour of `tone`. */
  icon?: ReactNode
  tone?: Tone
  description?: ReactNode
  children?: ReactNode
  /** The buttons at the lower right, the one that agrees last. */
  footer?: ReactNode
  /**
   * Makes the dialog a form: Enter in a field and the button of type "submit" both end here. Further clicks are ignored
   * until the promise that it answers is settled, so that nothing is made twice.
   */
  onSubmit?(): unknown
  size?: 'sm' | 'md' | 'lg' | 'xl'
  /** Classes for the area between title and buttons. */
  className?: string
}

export function Dialog({
  open,
  onOpenChange,
  title,
  icon,
  tone,
  description,
  children,
  footer,
  onSubmit,
  size = 'md',
  className,
}: DialogProps) {
  const { t } = useTranslation('common')
  const layer = useDialogLayer(open)
  const Frame = onSubmit ? 'form' : 'div'
  const isSubmitting = useRef(false)
  const submit = async (event: FormEvent<HTMLElement>) => {
    event.preventDefault()
    // A dialog opened from within another form must not submit that one too.
    event.stopPropagation()
    // The dialog is still drawn for the moment in which it fades out.
    if (isSubmitting.current || !open) return
    const form = event.currentTarget
    const work = flushSync(() => onSubmit?.())
    // If a field was refused, it gets the focus, so that the user can correct it.
    form.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus()
    isSubmitting.current = true
    try {
      await work
    } finally {
      isSubmitting.current = false
    }
  }

  return (
    <Primitive.Root open={open} onOpenChange={onOpenChange}>
      <Primitive.Portal>
        <Primitive.Overlay className="ui-scrim">
          <Primitive.Content
            className="ui-dialog"
            data-size={size}
            data-holds-keys
            {...(description ? {} : { 'aria-describedby': undefined })}
            {...layer}
            onOpenAutoFocus={focusDialogToRead}
            // A click beside a form would throw away what has been typed.
            onInteractOutside={onSubmit ? (event) => event.preventDefault() : layer.onInteractOutside}
          >
            <Frame
              onSubmit={onSubmit && ((event) => void submit(event))}
              // Each form judges by itself. The browser would refuse a price of 0.028, as its field steps by cents.
              {...(onSubmit && { noValidate: true })}
              className="flex min-h-0 flex-1 flex-col"
            >
              <div className="ui-dialog-header" data-tone={tone}>
                <Primitive.Title className="text-base font-semibold">
                  {icon}
                  {title}
                </Primitive.Title>
                {description && (
                  <Primitive.Description className="mt-0.5 text-ink-soft">
                    {description}
                  </Primitive.Description>
                )}
              </div>
              <div className={classNames('ui-dialog-body', className)}>{children}</div>
              {footer && <div className="ui-dialog-footer">{footer}</div>}
            </Frame>
            {/* The close button comes last, so that the focus starts in the dialog's first field. */}
            <Primitive.Close asChild>
              <IconButton
                label={t('action.close')}
                icon={<X />}
                size="sm"
                className="absolute top-3.5 right-3.5"
              />
            </Primitive.Close>
          </Primitive.Content>
        </Primitive.Overlay>
      </Primitive.Portal>
    </Primitive.Root>
  )
}

/**
 * Focuses the element with `data-takes-focus`, since `autoFocus` loses the focus to a dialog that is open below. Where there
 * is nothing to fill in or press, the text gets it: otherwise "Close" would have it and show its name first of all, and the
 * arrow keys would scroll nothing.
 */
function focusDialogToRead(event: Event) {
  const dialog = event.currentTarget
  if (!(dialog instanceof HTMLElement)) return
  const start = dialog.querySelector<HTMLElement>('[data-takes-focus]')
  if (start) {
    event.preventDefault()
    return start.focus()
  }
  const parts = ':is(.ui-dialog-body, .ui-dialog-footer)'
  if (dialog.querySelector(`${parts} :is(a, button, input, textarea, select, [tabindex])`)) return
  event.preventDefault()
  const body = dialog.querySelector<HTMLElement>('.ui-dialog-body')
  if (!body || body.scrollHeight <= body.clientHeight) return dialog.focus()
  body.tabIndex = 0
  body.focus()
}
