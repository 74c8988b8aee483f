import { RotateCw, Unplug } from 'lucide-react'
import { type RefObject, useEffect, useImperativeHandle, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { SshSessionInfo } from '#shared/services/ssh.ts'
import { fileFailure } from '../../../locales/file-failure.ts'
import { useSshStore } from '../../../stores/ssh-store.ts'
import { Button } from '../../ui/Button.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { useTheme } from '../../ui/ThemeProvider.tsx'
import { reconnect } from './open-terminal.ts'
import { TerminalSearch } from './TerminalSearch.tsx'
import './terminal.css'
import type { TerminalFind, TerminalWidget, WidgetOptions } from './terminal-widget.ts'

/** What the buttons beside the tabs do with the terminal that is shown. */
export interface TerminalHandle {
  focus(): void
  search(): void
  clear(): void
}

interface SshTerminalProps {
  sessionId: string
  /** False behind another tab, where the terminal keeps running. */
  isShown: boolean
  handle: RefObject<TerminalHandle | null> | undefined
}

export function SshTerminal({ sessionId, isShown, handle }: SshTerminalProps) {
  const { t } = useTranslation('ssh')
  const session = useSshStore((state) => state.sessions[sessionId])
  const place = useRef<HTMLDivElement>(null)
  const [found, setFound] = useState<TerminalFind>({ at: 0, count: 0 })
  const [isSearching, setSearching] = useState(false)
  // After the first attempt to connect, the terminal stays with all that was printed, even when the connection is lost.
  const [hasBegun, setBegun] = useState(false)
  const status = session?.status
  if (!hasBegun && status && status !== 'connecting') setBegun(true)
  const widget = useWidget(place, sessionId, hasBegun, {
    hint: t('terminal.leave'),
    onFind: setFound,
    onSearch: () => setSearching(true),
    onLeave: () => document.getElementById(`tab-${sessionId}`)?.focus(),
  })

  useEffect(() => {
    const { activeElement } = document
    // The focus stays with a user who writes elsewhere meanwhile, or walks along the tabs with the keyboard.
    const isFree = !activeElement?.matches('input, textarea, [contenteditable], [role="tab"]:focus-visible')
    if (isShown && status === 'connected' && isFree) widget?.focus()
  }, [widget, isShown, status])

  useImperativeHandle(
    handle,
    () => ({
      focus: () => widget?.focus(),
      search: () => setSearching(true),
      clear() {
        widget?.clear()
        widget?.focus()
      },
    }),
    [widget],
  )

  const closeSearch = () => {
    setSearching(false)
    widget?.find('')
    widget?.focus()
  }
  if (!hasBegun) {
    return (
      <div className="terminal-still" role="status">
        <Spinner />
        {t('connecting')}
      </div>
    )
  }
  return (
    <>
      <div className="terminal-page" data-gone={status !== 'connected' || undefined}>
        <div ref={place} className="terminal-place" />
        {isSearching && (
          <TerminalSearch
            found={found}
            onFind={(text, way) => widget?.find(text, way)}
            onClose={closeSearch}
          />
        )}
      </div>
      {session && session.status !== 'connected' && (
        <CutOff session={session} onReconnect={() => void reconnect(sessionId)} />
      )}
    </>
  )
}

function useWidget(
  place: RefObject<HTMLDivElement | null>,
  sessionId: string,
  hasBegun: boolean,
  options: Omit<WidgetOptions, 'sessionId'>,
): TerminalWidget | undefined {
  const [widget, setWidget] = useState<TerminalWidget>()
  const { resolvedTheme } = useTheme()
  const latest = useRef(options)
  latest.current = options

  useEffect(() => {
    const { current: element } = place
    if (!element || !hasBegun) return
    let made: TerminalWidget | undefined
    let isOver = false
    const make = async () => {
      const { createTerminal } = await import('./terminal-widget.ts')
      if (isOver) return
      made = await createTerminal(element, {
        sessionId,
        hint: latest.current.hint,
        onFind: (found) => latest.current.onFind(found),
        onSearch: () => latest.current.onSearch(),
        onLeave: () => latest.current.onLeave(),
      })
      if (isOver) made.dispose()
      else setWidget(made)
    }
    void make()
    return () => {
      isOver = true
      made?.dispose()
    }
  }, [place, sessionId, hasBegun])

  // biome-ignore lint/correctness/useExhaustiveDependencies: the colours are read from the page, which has changed
  useEffect(() => widget?.recolour(), [widget, resolvedTheme])
  return widget
}

/** Stands below the terminal and not over it: what was printed last is what the user wants to read now. */
function CutOff({ session, onReconnect }: { session: SshSessionInfo; onReconnect(): void }) {
  const { t } = useTranslation('ssh')
  const { status, error = '', code, words } = session
  // The reason of the last failure stays on the screen during the next attempt.
  const [reason, setReason] = useState('')
  const next = error && fileFailure({ error, words, ...(code && { code }) })
  if (next && next !== reason) setReason(next)
  return (
    <div className="terminal-cut-off" data-tone="danger" role="alert">
      <Unplug aria-hidden />
      <div>
        <b>{t('terminal.errorMessage')}</b>
        <small>{reason}</small>
      </div>
      <Button
        variant="primary"
        icon={<RotateCw aria-hidden />}
        busy={status === 'connecting'}
        onClick={onReconnect}
      >
        {t('terminal.reconnect')}
      </Button>
    </div>
  )
}
