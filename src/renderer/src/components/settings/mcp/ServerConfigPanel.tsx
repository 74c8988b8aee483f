/*
 * Edits one server: its texts, its switch, its connection and its removal. Typed text goes two
 * ways in `change`: into local state, which the fields show, and as a patch into the delayed
 * `serverEdits`. The switch goes through `changeServer` instead. What the server offers is shown
 * only while it is connected.
 */
import { Trash2 } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import type { McpServerConfig, McpServerPatch } from '#shared/services/mcp.ts'
import { texts as common } from '../../../locales/texts.ts'
import { useMcpStore } from '../../../stores/mcp-store.ts'
import { Button } from '../../ui/Button.tsx'
import { confirm } from '../../ui/confirm.ts'
import { Switch } from '../../ui/Switch.tsx'
import { ConnectionRow } from './ConnectionRow.tsx'
import { changeServer, serverEdits } from './edits.ts'
import { readBlock, splitCommandLine, toTexts } from './pasted-server.ts'
import { ServerFields } from './ServerFields.tsx'
import { ServerOffer, type ServerOfferProps } from './ServerOffer.tsx'
import { toPatch, toText } from './server-fields.ts'
import { shownDescription } from './shown-description.ts'
import { TRANSPORT_LABELS } from './transports.ts'

/**
 * Everything apart from the server is handed on to `ServerOffer`, which gets its `id` from the
 * server.
 */
interface ServerConfigPanelProps extends Omit<ServerOfferProps, 'id'> {
  server: McpServerConfig
}

/** Keeps what is typed in its own state, whatever the store makes of it, so it needs the server's id as its key. */
export function ServerConfigPanel({ server, ...offer }: ServerConfigPanelProps) {
  const { t } = useTranslation('settings', { keyPrefix: 'mcp' })
  const { id, enabled, transport } = server
  const isConnected = useMcpStore((state) => state.serverStatuses[id] === 'connected')
  // Read only on the first render, so later changes of `server` don't overwrite what the user is
  // typing.
  const [texts, setTexts] = useState(() => readTexts(server))

  // `void` makes the effect return undefined; React would take a returned promise for a cleanup
  // function.
  useEffect(() => void useMcpStore.getState().refreshServerInfo(id), [id])

  // Without `typed`, the texts are derived from the patch, as for a pasted block that fills
  // several fields. For ordinary typing the caller passes the raw text, so that the field keeps
  // exactly what was typed and isn't rewritten from the parsed value.
  const change = (patch: McpServerPatch, typed: Partial<typeof texts> = toTexts(patch)) => {
    setTexts({ ...texts, ...typed })
    serverEdits.edit(id, patch)
    // The stored transport decides which fields are shown, so it can't wait for the typing to pause.
    if (patch.transport) void serverEdits.save(id)
  }

  // The status is read after the change has been awaited, because it may have moved on in the
  // meantime. A server without a status counts as not running, hence the empty string.
  const setEnabled = async (isOn: boolean) => {
    await changeServer(id, { enabled: isOn })
    const { serverStatuses, disconnectServer } = useMcpStore.getState()
    // A server that never finishes connecting has to be stopped as well.
    if (!isOn && ['connected', 'connecting'].includes(serverStatuses[id] ?? '')) await disconnectServer(id)
  }

  return (
    <section className="config" aria-label={texts.name}>
      <header>
        <div className="min-w-0 flex-1">
          <h3 className="truncate">{texts.name}</h3>
          <small>{TRANSPORT_LABELS[transport]}</small>
        </div>
        <Switch
          aria-label={t('enabled')}
          checked={enabled}
          onCheckedChange={(isOn) => void setEnabled(isOn)}
        />
      </header>
      <div className="config-body pb-6">
        <ServerFields
          server={server}
          texts={texts}
          onText={(field, text) => {
            // A recognised block replaces the normal edit: its patch may touch fields other than
            // the one it was pasted into. Any other text changes just its own field.
            const block = readBlock(field, text)
            if (block) change(block)
            else change(toPatch(field, text), { [field]: text })
          }}
          onCommandLeave={() => {
            // Splitting waits until the user leaves the field, since a command line still being
            // typed would be taken apart too early. Without a patch, the texts stay as they are.
            const patch = splitCommandLine(texts)
            if (patch) change(patch)
          }}
        />
        <ConnectionRow server={server} />
        {isConnected && <ServerOffer id={id} {...offer} />}
        <div className="mt-5">
          <Button icon={<Trash2 aria-hidden />} onClick={() => void removeServer(server, t)}>
            <span className="text-danger">{t('deleteServer')}</span>
          </Button>
        </div>
      </div>
    </section>
  )
}

/** The fields with edits that are not stored yet: the user may have looked at another server in between. */
function readTexts(stored: McpServerConfig) {
  // The unsaved edits are spread last, so they win over the stored values. If only `url` has a
  // pending edit, the other fields still come from the store.
  const server = { ...stored, ...serverEdits.getUnsaved(stored.id) }
  return {
    name: toText(server, 'name'),
    description: shownDescription(server.description),
    command: toText(server, 'command'),
    args: toText(server, 'args'),
    cwd: toText(server, 'cwd'),
    env: toText(server, 'env'),
    url: toText(server, 'url'),
    headers: toText(server, 'headers'),
  }
}

/**
 * Stands outside the component, so it can't call hooks: `t` is passed in, and the label for
 * deleting comes from the shared texts.
 */
async function removeServer(
  { id, name }: McpServerConfig,
  t: (key: 'deleteConfirm' | 'serverRemoved', values?: { name: string }) => string,
): Promise<void> {
  const isSure = await confirm({
    title: t('deleteConfirm', { name }),
    variant: 'destructive',
    confirmLabel: common.t('action.delete'),
  })
  if (!isSure) return
  // Comes before the removal, so that no delayed edit is stored for a server that is already gone.
  serverEdits.forget(id)
  try {
    await useMcpStore.getState().removeServer(id)
    toast.success(t('serverRemoved'))
  } catch (error) {
    toast.error(errorMessage(error))
  }
}
