import { CircleAlert, CircleCheck, Info, LoaderCircle, TriangleAlert } from 'lucide-react'
import { type FocusEvent, type MouseEvent, type SyntheticEvent, useRef } from 'react'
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

/** Over the foot of the list at the left, beside the rail; where the list lies over the page, the window lifts them. */
const CORNER = { bottom: 'var(--notices-foot, 8px)', left: 'calc(var(--rail) + 8px)' }

/** Mounted once; `toast` of sonner then shows a title, a description line and an action from anywhere. */
export function Toaster() {
  const { t } = useTranslation('controls')
  const before = useRef<EventTarget>(null)
  const leave = ({ currentTarget }: SyntheticEvent) => {
    const hasFocus = currentTarget.contains(document.activeElement)
    if (hasFocus && before.current instanceof HTMLElement) before.current.focus()
  }

  const onFocusCapture = (event: FocusEvent) => {
    // Left to itself the library takes the focus back whenever it leaves a notice, and holds the Tab key here.
    event.stopPropagation()
    if (!event.currentTarget.contains(event.relatedTarget)) before.current = event.relatedTarget
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only watches over what the notices do
    <div
      onFocusCapture={onFocusCapture}
      onMouseDown={keepFocus}
      // A notice goes once its button was pressed.
      onClick={(event) => isButton(event.target) && leave(event)}
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return
        // Beyond the notices it stops the run.
        event.preventDefault()
        leave(event)
      }}
    >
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

/** The user goes on writing where they were. */
function keepFocus(event: MouseEvent<HTMLElement>) {
  if (isButton(event.target)) event.preventDefault()
}

const isButton = (target: EventTarget) => target instanceof Element && target.closest('button') !== null
