/*
 * Lists one bot's conversations and lets the user open, empty or delete them. The rows are local
 * state, fetched over IPC when the component mounts, when the bot changes and when the refresh
 * button is pressed. Clearing and deleting share one path: ask first, run the call, report the
 * outcome, then fetch the list again. The rows are never changed by hand, so what is shown is what
 * the last successful fetch returned.
 */
import { Clock, MessageCircle, RefreshCw, RotateCcw, Trash2 } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import type { SessionRow } from '#shared/stored-records.ts'
import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import { withNote } from '../../../locales/combine.ts'
import { findSession } from '../../../stores/chat/state.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { openSession } from '../../session-list/open-session.ts'
import { IconButton } from '../../ui/Button.tsx'
import { confirm } from '../../ui/confirm.ts'

/** Opens a conversation. It may have to be loaded first, since the start loads only the latest ones. */
async function read(id: string): Promise<void> {
  const chat = useChatStore.getState()
  if (!findSession(chat, id)) await chat.loadSessionRow(id)
  // The state has to be fetched anew, as `chat` is a snapshot from before the loading. If the
  // conversation still isn't there, nothing is opened.
  if (findSession(useChatStore.getState(), id)) openSession(id)
}

/** The bot's conversations, the latest first. */
export function PluginConversations({ pluginId }: { pluginId: string }) {
  const { t } = useTranslation('settings', { keyPrefix: 'plugin' })
  const { t: common, i18n } = useTranslation('common')
  const [rows, setRows] = useState<SessionRow[]>([])
  // Starts as true because the first fetch begins right after mounting, so the refresh icon spins
  // from the first render.
  const [isLoading, setLoading] = useState(true)

  // Catches its own errors, so callers can await or drop it without handling a rejection. After a
  // failure the previous rows stay in place.
  const load = useCallback(async () => {
    setLoading(true)
    try {
      setRows(await ipcClient.invoke('PluginHost.listSessions', pluginId))
    } catch (error) {
      toast.error(errorMessage(error))
    }
    // Stands after the try block so that the spinner stops on success and on failure alike.
    setLoading(false)
  }, [pluginId])
  // `load` changes along with `pluginId`, which makes the effect run again for another bot. `void`
  // drops the promise, since an effect may return nothing but a cleanup function.
  useEffect(() => void load(), [load])

  const ask = (title: string) =>
    confirm({
      title,
      description: t('lostForGood'),
      variant: 'destructive',
      confirmLabel: common('action.delete'),
    })
  // Takes a function and not a promise, so that the work starts inside the try block and even a
  // synchronous throw ends in the toast.
  const during = async (work: () => Promise<unknown>, done: string) => {
    try {
      await work()
      toast.success(done)
    } catch (error) {
      toast.error(errorMessage(error))
    }
    // Runs after a failure too, since the list may no longer match what is stored.
    await load()
  }
  const clear = async ({ id, title }: SessionRow) => {
    // The call is made only after the user has agreed. Clearing passes through the same
    // irreversible-action dialog as deleting, but the conversation itself is not asked to be
    // deleted.
    if (await ask(t('clearConfirm', { title })))
      await during(
        () => ipcClient.invoke('PluginHost.clearSessionMessages', { sessionId: id }),
        t('messagesCleared'),
      )
  }
  const remove = async ({ id, title }: SessionRow) => {
    if (await ask(t('deleteConfirm', { title })))
      await during(() => ipcClient.invoke('PluginHost.deleteSession', { sessionId: id }), t('sessionDeleted'))
  }

  // Follows the language of the interface, not that of the system. With `h23` the hours run from
  // 00 to 23, so half past midnight is 00:30 and not 24:30 or 12:30.
  const time = new Intl.DateTimeFormat(i18n.language, {
    ...{ month: 'short', day: 'numeric', hour: '2-digit', minute: '2-digit', hourCycle: 'h23' },
  })
  return (
    <section className="bot-chats" aria-label={t('conversations')}>
      <header>
        <MessageCircle aria-hidden />
        <h4>
          {t('conversations')}
          {rows.length > 0 && <span>{withNote('', String(rows.length))}</span>}
        </h4>
        <IconButton
          size="sm"
          label={common('action.refresh')}
          icon={<RefreshCw className={isLoading ? 'ui-spinner' : undefined} />}
          onClick={() => void load()}
        />
      </header>
      {rows.length ? (
        <ul>
          {rows.map((row) => (
            <li key={row.id}>
              <MessageCircle aria-hidden />
              <button type="button" className="truncate" onClick={() => void read(row.id)}>
                {row.title || t('untitled')}
              </button>
              <span className="facts">
                <span>{t('messages', { count: row.message_count })}</span>
                <time dateTime={new Date(row.updated_at).toISOString()}>
                  <Clock aria-hidden />
                  {time.format(row.updated_at)}
                </time>
              </span>
              <div>
                <IconButton
                  size="sm"
                  label={t('clearMessages')}
                  icon={<RotateCcw />}
                  onClick={() => void clear(row)}
                />
                <IconButton
                  size="sm"
                  label={t('deleteSession')}
                  icon={<Trash2 />}
                  onClick={() => void remove(row)}
                />
              </div>
            </li>
          ))}
        </ul>
      ) : (
        <p>{t('conversationsDesc')}</p>
      )}
    </section>
  )
}
