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

/** Notices at the foot of the window stand beside the rail, over what is there. */
const FOOT = { offset: { bottom: 8, left: 'calc(var(--rail) + 8px)' }, width: '240px' }
/**
 * Notices at the head of the window stand over the middle of the title bar, which is empty. They are wide, so that they
 * cover little of what is below.
 */
const HEAD = { offset: { top: 4 }, width: 'min(440px, 100vw - 290px)' }

/** Time enough for the browser to tell a screen reader what has changed. */
const MOVED_MS = 150

/**
 * Mounted once; `toast` of sonner then shows a notice with a title, a description line and an action from anywhere. `atHead`
 * puts the notices at the head of the window, for when the user writes and clicks at its foot.
 */
export function Toaster({ atHead = false }: { atHead?: boolean }) {
  const { t } = useTranslation('controls')
  const { offset, width } = atHead ? HEAD : FOOT
  const before = useRef<EventTarget>(null)
  const place = useRef<HTMLDivElement>(null)
  const wasAtHead = useRef(atHead)
  // When notices move to the other end of the window, the library draws them all anew. Screen readers are kept from reading
  // them out once more.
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
    // The library must not see that a notice gets the focus: it would take the focus back whenever it leaves the notice, and
    // hold the Tab key here.
    event.stopPropagation()
    if (!event.currentTarget.contains(event.relatedTarget)) before.current = event.relatedTarget
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only watches over what the notices do
    <div
      ref={place}
      onFocusCapture={onFocusCapture}
      onMouseDown={keepFocus}
      // A notice disappears when its button is pressed, and would take the focus with it.
      onClick={(event) => isButton(event.target) && leave(event)}
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return
        // Escape leaves the notices here, and must not stop the run as it does elsewhere.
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
          // Each notice has its width set here, since the library would stretch it across a narrow window.
          style: { width },
        }}
        style={{ '--width': width } as CSSProperties}
      />
    </div>
  )
}

/** Pressing a button with the mouse leaves the focus where the user is writing. */
function keepFocus(event: MouseEvent<HTMLElement>) {
  if (isButton(event.target)) event.preventDefault()
}

const isButton = (target: EventTarget) => target instanceof Element && target.closest('button') !== null
