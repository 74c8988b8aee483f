import { AnimatePresence } from 'motion/react'
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { findOpenPage, type pages } from '../../features/pages.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { PageTransition, PanelTransition } from '../motion/presets.tsx'
import { useComesWith } from '../motion/use-comes-with.ts'
import { SessionListPanel } from '../session-list/SessionListPanel.tsx'
import { NavRail } from './NavRail.tsx'
import { useRoom } from './room.ts'
import { TitleBar } from './TitleBar.tsx'

export function Layout() {
  const isListOpen = useUIStore((state) => state.leftSidebarOpen)
  const liesOver = useRoom(({ over }) => over.list)
  const comesAtOnce = useComesWith(useUIStore(findOpenPage), isListOpen)
  return (
    <div className="window" data-list-over={liesOver || undefined}>
      <TitleBar />
      <NavRail />
      <AnimatePresence initial={false} custom={comesAtOnce}>
        {isListOpen && (
          <PanelTransition key="list" side="left" className="window-list">
            <SessionListPanel />
          </PanelTransition>
        )}
      </AnimatePresence>
      <div className="window-page">
        <Pages />
      </div>
    </div>
  )
}

function Pages() {
  const current = useUIStore(findOpenPage)
  const [kept, setKept] = useState<typeof pages>([])
  if (current?.staysAlive && !kept.includes(current)) setKept([...kept, current])
  // Until the conversations are loaded, nobody knows whether the window opens on the last one or on a new one.
  const isLoaded = useChatStore((state) => state._loaded)
  const Page = isLoaded && current && !current.staysAlive ? current.component : null
  // The page that the window opens with is there at once; later ones come with a transition.
  const [first] = useState(current)
  const [hasChanged, setChanged] = useState(false)
  if (current !== first && !hasChanged) setChanged(true)
  return (
    <>
      {kept.map(({ id, component: KeptPage }) => (
        <Kept key={id} isOpen={id === current?.id}>
          <KeptPage />
        </Kept>
      ))}
      {Page && (
        // Replaces the page before in one step, without a transition out: what the user types on belongs to the new page.
        <PageTransition key={current?.id} {...(!hasChanged && { initial: false })}>
          <Page />
        </PageTransition>
      )}
    </>
  )
}

/**
 * A page that is kept while another one shows. It gives up the focus as it is hidden, since the browser does so only after
 * the next page has looked for it.
 */
function Kept({ isOpen, children }: { isOpen: boolean; children: ReactNode }) {
  const place = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const { activeElement } = document
    const isWithin = activeElement instanceof HTMLElement && place.current?.contains(activeElement)
    if (!isOpen && isWithin) activeElement.blur()
  }, [isOpen])
  return (
    <div ref={place} hidden={!isOpen} className="h-full">
      {children}
    </div>
  )
}
