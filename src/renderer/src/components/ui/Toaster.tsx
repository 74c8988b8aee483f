import { CircleAlert, CircleCheck, Info, LoaderCircle, TriangleAlert } from 'lucide-react'
import type { FocusEvent, KeyboardEvent, MouseEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { Toaster as Primitive } from 'sonner'

const icon = (tone: string, Icon: typeof Info) => (
  <span data-tone={tone}>
    <Icon aria-hidden className="text-(--tone)" />
  </span>
)

const icons = {
  success: icon('success', CircleCheck),
  error: icon('danger', CircleAlert),
  warning: icon('warning', TriangleAlert),
  info: icon('info', Info),
  loading: <LoaderCircle aria-hidden className="ui-spinner" />,
}

/** Over the foot of the list at the left, beside the rail. */
const CORNER = { bottom: 8, left: 'calc(var(--rail) + 8px)' }

/** Mounted once; `toast` of sonner then shows a title, a description line and an action from anywhere. */
export function Toaster() {
  const { t } = useTranslation('controls')
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only watches over what the notices do
    <div onFocusCapture={hideClickedFocus} onMouseDown={keepFocus} onKeyDown={leaveByEscape}>
      <Primitive
        position="bottom-left"
        offset={CORNER}
        mobileOffset={CORNER}
        gap={8}
        icons={icons}
        containerAriaLabel={t('notices')}
        toastOptions={{
          unstyled: true,
          classNames: { toast: 'ui-toast' },
          // Stands here because the library would stretch a notice across a narrow window.
          style: { width: 240 },
        }}
      />
    </div>
  )
}

/**
 * Once a notice loses the focus it gives it back to where it came from. That is right for the keyboard, but
 * after a click it would take the focus from whatever the user clicks next.
 */
function hideClickedFocus(event: FocusEvent<HTMLElement>) {
  if (!event.target.matches(':focus-visible')) event.stopPropagation()
}

/** The button of a notice is gone once it is clicked; the user goes on writing where they were. */
function keepFocus(event: MouseEvent<HTMLElement>) {
  if (event.target instanceof Element && event.target.closest('button')) event.preventDefault()
}

function leaveByEscape({ key, target }: KeyboardEvent) {
  if (key === 'Escape' && target instanceof HTMLElement) target.blur()
}
