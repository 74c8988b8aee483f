import { CircleAlert, CircleCheck, Info, LoaderCircle, TriangleAlert } from 'lucide-react'
import {
  type CSSProperties,
  type FocusEvent,
  type MouseEvent,
  type SyntheticEvent,
  useLayoutEffect,
  useRef,
} from 'react'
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

/** Beside the rail, over the foot of what stands there. */
const FOOT = { offset: { bottom: 8, left: 'calc(var(--rail) + 8px)' }, width: '240px' }
/** Over the middle of the title bar, which is empty; wide, so that little of what stands below it is covered. */
const HEAD = { offset: { top: 4 }, width: 'min(440px, 100vw - 290px)' }

/** Time enough for the browser to tell a screen reader what has changed. */
const MOVED_MS = 150

/**
 * Mounted once; `toast` of sonner then shows a title, a description line and an action from anywhere. They stand at the
 * head where the foot is what the user writes in and clicks on.
 */
export function Toaster({ atHead = false }: { atHead?: boolean }) {
  const { t } = useTranslation('controls')
  const { offset, width } = atHead ? HEAD : FOOT
  const before = useRef<EventTarget>(null)
  const place = useRef<HTMLDivElement>(null)
  const wasAtHead = useRef(atHead)
  // The library draws them anew at the other place, where each would be read out once more.
  useLayoutEffect(() => {
    if (wasAtHead.current === atHead) return
    wasAtHead.current = atHead
    const region = place.current?.querySelector('[aria-live]')
    region?.setAttribute('aria-live', 'off')
    setTimeout(() => region?.setAttribute('aria-live', 'polite'), MOVED_MS)
  }, [atHead])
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
      ref={place}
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
        position={atHead ? 'top-center' : 'bottom-left'}
        offset={offset}
        mobileOffset={offset}
        gap={8}
        icons={icons}
        containerAriaLabel={t('notices')}
        toastOptions={{
          unstyled: true,
          classNames: { toast: 'ui-toast' },
          // Stands here because the library would stretch a notice across a narrow window.
          style: { width },
        }}
        style={{ '--width': width } as CSSProperties}
      />
    </div>
  )
}

/** The user goes on writing where they were. */
function keepFocus(event: MouseEvent<HTMLElement>) {
  if (isButton(event.target)) event.preventDefault()
}

const isButton = (target: EventTarget) => target instanceof Element && target.closest('button') !== null
