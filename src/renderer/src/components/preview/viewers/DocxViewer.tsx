import { type MouseEvent, useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { sessionFiles } from '../../../base/ipc/session-files.ts'
import type { ViewerProps } from '../viewer-props.ts'
import '../../markdown/markdown.css'
import { orFailed } from '../../../base/ipc/or-failed.ts'
import { unreadableFile } from '../../../locales/file-failure.ts'
import { ErrorState } from '../../ui/EmptyState.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { cleanDocument } from './clean-document.ts'
import { followLink } from './follow-link.ts'

/**
 * Shows a Word document as HTML. The host converts it, in a process with limits, since a small document may unpack to a huge
 * one.
 */
export function DocxViewer({ filePath, sshConnectionId, version }: ViewerProps) {
  const { t } = useTranslation('layout')
  const [shown, setShown] = useState<{ html?: string; error?: string }>({})
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new version is another text at the same path
  useEffect(() => {
    const leave = new AbortController()
    const read = () =>
      sessionFiles({ sshConnectionId })('readDocument', { path: filePath, as: 'html' }, leave.signal)
    void orFailed(read).then((answer) => {
      if (leave.signal.aborted) return
      setShown(
        answer.error === undefined
          ? { html: cleanDocument(answer.content) }
          : { error: unreadableFile(answer) },
      )
    })
    return () => leave.abort()
  }, [filePath, sshConnectionId, version])

  if (shown.error) {
    return <ErrorState className="h-full" title={t('preview.readFailed')} description={shown.error} />
  }
  if (shown.html === undefined) {
    return (
      <div className="preview-loading">
        <Spinner />
      </div>
    )
  }
  const follow = (event: MouseEvent<HTMLElement>) => followLink(event, { filePath, sshConnectionId })
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the links in it are what is clicked
    // biome-ignore lint/a11y/useKeyWithClickEvents: the browser makes a click of Enter on a link
    <div className="preview-document" onClick={follow} onAuxClick={follow}>
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned above */}
      <div className="prose prose-part" dangerouslySetInnerHTML={{ __html: shown.html }} />
    </div>
  )
}
