import { useEffect, useState } from 'react'
import type { PageQuestion } from '#shared/services/previews.ts'
import { ipcClient } from '../../../../base/ipc/ipc-client.ts'
import { orFailed } from '../../../../base/ipc/or-failed.ts'
import type { ReadFile } from '../../../../base/ipc/watch-file.ts'
import { useChatStore } from '../../../../stores/chat-store.ts'
import { openFileAddress } from '../../file-address.ts'
import { followFile } from '../../follow-file.ts'
import type { ViewerProps } from '../../viewer-props.ts'
import { findLink, watchForLeaving } from './page-links.ts'

interface OpenPage {
  address?: string
  error?: string
  /** How often the page has been loaded again. */
  loads: number
  /** Files from outside that it names and does not have. */
  missing: string[]
  /** Why some of them are still missing after the user has asked for them. */
  notLoaded?: string | undefined
  question?: PageQuestion | undefined
  /** Where the page leads the user, who has clicked in it. */
  link?: string | undefined
}

const CLOSED: OpenPage = { loads: 0, missing: [] }

export function usePage({ filePath, sshConnectionId, content, version }: ViewerProps) {
  const text = String(content)
  // The conversation's working folder only counts if it is on the same machine as the file: the same path elsewhere is
  // another folder.
  const folder = useChatStore((state) => {
    const session = state.getActiveSession()
    return (session?.sshConnectionId || undefined) === sshConnectionId ? session?.workingFolder : undefined
  })
  const [page, setPage] = useState(CLOSED)

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new version begins anew
  useEffect(() => {
    let close: (() => void) | undefined
    let isOver = false
    void orFailed(() => openFileAddress({ filePath, sshConnectionId }, { folder, text })).then((opened) => {
      if (isOver) return opened.error === undefined && opened.close()
      if (opened.error !== undefined) return setPage({ ...CLOSED, error: opened.error })
      const { address } = opened
      const stop = listen({ address, sshConnectionId }, text, setPage)
      close = () => {
        stop()
        opened.close()
      }
      setPage({ ...CLOSED, address })
    })
    return () => {
      isOver = true
      close?.()
    }
  }, [filePath, sshConnectionId, folder, text, version])

  const { address = '' } = page
  return {
    ...page,
    async loadMissing(): Promise<void> {
      const answer = await orFailed(() => ipcClient.invoke('PreviewService.loadMissing', { address }))
      // The page is loaded again with the files that are there now, unless another version has taken its place.
      setPage((page) =>
        page.address === address
          ? { ...CLOSED, address, loads: page.loads + 1, notLoaded: answer.error }
          : page,
      )
    },
    answer(value: string | null) {
      setPage((page) => ({ ...page, question: undefined }))
      void ipcClient.invoke('PreviewService.answer', { address, value })
    },
    forgetLink: () => setPage((page) => ({ ...page, link: undefined })),
  }
}

/** Handles the messages of the page at this address, such as questions and links, until the page is closed. */
function listen(
  { address, sshConnectionId }: { address: string; sshConnectionId: string | undefined },
  text: string,
  change: (next: (page: OpenPage) => OpenPage) => void,
) {
  const beginAnew = (link?: string) =>
    change((page) => ({ ...page, loads: page.loads + 1, question: undefined, link }))
  const stops = [
    ipcClient.on('PreviewService.missing', ({ files, ...event }) => {
      if (event.address === address) change((page) => ({ ...page, missing: files }))
    }),
    ipcClient.on('PreviewService.question', ({ question, ...event }) => {
      if (event.address !== address) return
      if (question.kind !== 'leave') return change((page) => ({ ...page, question }))
      void ipcClient.invoke('PreviewService.answer', { address, value: null })
      const link = findLink(question.text)
      if (link) change((page) => ({ ...page, link }))
    }),
    watchForLeaving(text, (target) => beginAnew(findLink(target))),
    ipcClient.on('PreviewService.used', ({ path, ...event }) => {
      if (event.address !== address) return
      const look: ReadFile = async (hasChanged) => {
        if (hasChanged) beginAnew()
        return true
      }
      stops.push(followFile({ filePath: path, sshConnectionId }, look))
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
