import { Play, Square } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import type { PluginInstance, PluginState } from '#shared/services/bots.ts'
import { usePluginStore } from '../../../stores/bot-store.ts'
import { Button } from '../../ui/Button.tsx'
import { pluginEdits } from './edits.ts'
import { toneOf } from './status-tones.ts'

/** The bot's state and the button that starts or stops it, which stay in reach while the page above them scrolls. */
export function StatusLine({ plugin }: { plugin: PluginInstance }) {
  const { id, enabled } = plugin
  const { t } = useTranslation('settings', { keyPrefix: 'plugin' })
  const state = usePluginStore(({ pluginStatuses }) => pluginStatuses[id])
  const { status = 'stopped', reason } = state ?? {}
  const missing = useMissingFields(plugin)
  const explain = ({ problem, reason }: Partial<PluginState> = {}) =>
    problem ? t(`problem.${problem}`, { reason, fields: missing }) : reason
  const isOutdated = usePluginStore((state) => state.outdatedPluginIds.includes(id))
  const [isBusy, setBusy] = useState(false)
  const isStarted = status === 'running' || status === 'connecting'
  const findNote = (): string | undefined => {
    if (!enabled) return t('startWhenEnabled')
    // Changes that wait for a restart are named before the platform's complaint, which they may settle.
    if (isStarted && isOutdated) return t('whenRestarted')
    // A complaint about missing fields is outdated once they are filled in: the bot can be started.
    if (state?.problem === 'missing' && !missing) return
    return explain(state)
  }
  const note = findNote()

  const press = async () => {
    setBusy(true)
    try {
      const { startPlugin, stopPlugin } = usePluginStore.getState()
      // Edits are stored with a delay, and the bot must start with the last ones.
      if (!isStarted) await pluginEdits.save(id)
      await (isStarted ? stopPlugin(id) : startPlugin(id))
      const next = usePluginStore.getState().pluginStatuses[id]?.status ?? 'stopped'
      toast.success(t(next))
    } catch (error) {
      const now = usePluginStore.getState().pluginStatuses[id]
      toast.error(t('error'), {
        description: (now?.status === 'error' && explain(now)) || errorMessage(error),
      })
    } finally {
      setBusy(false)
    }
  }

  return (
    <div className="bot-status" data-tone={toneOf({ status, reason })}>
      <span>{t('status')}</span>
      <div>
        <i className="config-dot" />
        <span role="status">
          {t(status)}
          {note && <small title={note}>{note}</small>}
        </span>
        <Button
          variant={isStarted ? 'secondary' : 'primary'}
          icon={isStarted ? <Square aria-hidden /> : <Play aria-hidden />}
          busy={isBusy}
          disabled={!isStarted && !enabled}
          onClick={() => void press()}
        >
          {t(isStarted ? 'stop' : 'start')}
        </Button>
      </div>
    </div>
  )
}

/** Names the required fields that are empty, as the form labels them. */
function useMissingFields({ type, config }: PluginInstance): string {
  const { t, i18n } = useTranslation('settings')
  const fields = usePluginStore((state) => state.getDescriptor(type))?.configSchema ?? []
  const missing = fields.filter(({ key, required }) => required && !config[key])
  const names = missing.map(({ key, label }) =>
    i18n.exists(label, { ns: 'settings' }) ? t(label as 'plugin.feishu.appId') : key,
  )
  return new Intl.ListFormat(i18n.language).format(names)
}
