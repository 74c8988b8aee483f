/*
 * Loads the bots and their statuses, then shows the list beside the settings of the selected bot.
 * Both halves read the same store, so a choice made in the list reaches the settings through
 * `selectedPluginId`. Neither is rendered before loading has succeeded, and a failure puts a retry
 * in their place.
 */
import { useCallback, useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { errorMessage } from '#shared/error-message.ts'
import { usePluginStore } from '../../../stores/bot-store.ts'
import { EmptyState, ErrorState } from '../../ui/EmptyState.tsx'
import { PanelHeading } from '../page/PanelHeading.tsx'
import './bots.css'
import { PluginConfigPanel } from './PluginConfigPanel.tsx'
import { PluginList } from './PluginList.tsx'

/** The bots on messaging platforms. Each platform has one from the beginning, switched off. */
export function PluginPanel() {
  const { t } = useTranslation('settings', { keyPrefix: 'plugin' })
  const plugins = usePluginStore((state) => state.plugins)
  const selectedId = usePluginStore((state) => state.selectedPluginId)
  // Falls back to the first bot if nothing is selected or the selected one is gone, for instance
  // after its removal. It is undefined only when there are no bots.
  const selected = plugins.find(({ id }) => id === selectedId) ?? plugins[0]
  /** The store may hold the bots without their keys until `loadPlugins` is done, and an edit would store them that way. */
  const [state, setState] = useState<'loading' | 'loaded' | { error: string }>('loading')

  // Both loads run side by side and both must succeed: one failure is enough for the error view.
  // The actions are read from the store at call time, so the callback needs no dependencies and
  // the effect runs it just once per mount.
  const load = useCallback(async () => {
    setState('loading')
    const { loadPlugins, loadStatuses } = usePluginStore.getState()
    try {
      await Promise.all([loadPlugins(), loadStatuses()])
      setState('loaded')
    } catch (error) {
      setState({ error: errorMessage(error) })
    }
  }, [])
  useEffect(() => void load(), [load])

  // An object as state means an error; during 'loading' the columns stay empty. The key remounts
  // the settings for another bot, so one bot's typed text can't appear in another's form.
  return (
    <>
      <PanelHeading title={t('title')}>{t('subtitle')}</PanelHeading>
      <div className="config-columns">
        {typeof state === 'object' ? (
          <ErrorState
            title={t('loadFailed')}
            description={state.error}
            onRetry={() => void load()}
            className="flex-1"
          />
        ) : (
          state === 'loaded' && (
            <>
              <PluginList plugins={plugins} selectedId={selected?.id} />
              {selected ? (
                <PluginConfigPanel key={selected.id} plugin={selected} />
              ) : (
                <EmptyState title={t('selectToConfig')} className="flex-1" />
              )}
            </>
          )
        )}
      </div>
    </>
  )
}
