/*
 * Shows a web page either as code or in a frame. The frame loads from an address opened for the
 * current text, and each change of text, file or folder closes that address and opens another.
 */
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useChatStore } from '../../../stores/chat-store.ts'
import { ErrorState } from '../../ui/EmptyState.tsx'
import { openFileAddress } from '../file-address.ts'
import type { ViewerProps } from '../viewer-props.ts'
import { orFailed } from '../watch-file.ts'
import { CodeEditor } from './code-editor.ts'
import { guardFocus } from './guard-focus.ts'

/** The page as it is edited, saved or not. Its scripts run on an origin that reaches nothing. */
export function HtmlViewer(props: ViewerProps) {
  return props.viewMode === 'code' ? <CodeEditor {...props} /> : <PageFrame {...props} />
}

function PageFrame({ filePath, sshConnectionId, content }: ViewerProps) {
  // As a string the text is compared by value, so an equal text in a new object does not load the
  // page again.
  const text = String(content)
  const { t } = useTranslation('layout')
  // A file of another machine has nothing to do with that folder, whatever both are called.
  const folder = useChatStore((state) => {
    const session = state.getActiveSession()
    // An empty connection id counts as none, like the missing one of a local file.
    return (session?.sshConnectionId || undefined) === sshConnectionId ? session?.workingFolder : undefined
  })
  const [opened, setOpened] = useState<{ address?: string; error?: string }>({})
  useEffect(() => {
    let close: (() => void) | undefined
    let isOver = false
    void orFailed(() => openFileAddress({ filePath, sshConnectionId }, { folder, text })).then((answer) => {
      if (answer.error !== undefined) return isOver || setOpened(answer)
      // The cleanup ran before there was a `close` to call, so the late address is closed here.
      if (isOver) return answer.close()
      close = answer.close
      setOpened(answer)
    })
    return () => {
      isOver = true
      close?.()
    }
  }, [filePath, sshConnectionId, folder, text])
  if (opened.error) return <ErrorState title={t('preview.readFailed')} description={opened.error} />
  if (!opened.address) return null
  // Without `allow-same-origin` the sandbox gives the page an opaque origin, whatever its address
  // is.
  return (
    <iframe
      ref={guardFocus}
      title="HTML Preview"
      className="preview-frame"
      sandbox="allow-scripts"
      allow="focus-without-user-activation 'none'"
      src={opened.address}
    />
  )
}
