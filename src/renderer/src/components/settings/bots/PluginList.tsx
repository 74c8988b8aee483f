/*
 * Shows the bots in groups with a search field and a switch on each row. The search narrows the
 * bots first, and the groups are then formed from what is left, so a group without matches
 * disappears. Choosing a row writes the selection to the plugin store; it comes back from the
 * parent as `selectedId`. One row at a time takes part in the tab order, and `walkRows` handles
 * the keys pressed within the list.
 */
import { Puzzle } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { PluginInstance } from '#shared/services/bots.ts'
import { withValue } from '../../../locales/combine.ts'
import { usePluginStore } from '../../../stores/bot-store.ts'
import { BotIcon } from '../../bots/PluginIcon.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { ListRow } from '../../ui/ListRow.tsx'
import { SearchInput } from '../../ui/SearchInput.tsx'
import { Switch } from '../../ui/Switch.tsx'
import { walkRows } from '../page/walk-rows.ts'
import { changePlugin } from './edits.ts'
import { toneOf } from './status-tones.ts'

/** The groups in the order in which they are shown. A bot of an unknown platform stands in the last one. */
const GROUPS = ['china', 'international', 'custom'] as const

interface PluginListProps {
  plugins: PluginInstance[]
  selectedId: string | undefined
}

export function PluginList({ plugins, selectedId }: PluginListProps) {
  const { t } = useTranslation('settings', { keyPrefix: 'plugin' })
  const [search, setSearch] = useState('')
  // Selects the lookup function and not one descriptor, as the search and the grouping ask for the
  // platform of each bot.
  const getDescriptor = usePluginStore((state) => state.getDescriptor)
  // The translated platform text is searched as well, so a bot can be found by words that occur in
  // neither its name nor its type. An unknown type adds nothing here.
  const describe = (type: string) => {
    const descriptor = getDescriptor(type)
    return descriptor ? t(`describe.${descriptor.type}`) : ''
  }
  // A query of nothing but spaces counts as no query. In others the spaces are kept: 'bot ' finds
  // 'Bot one' but not 'Robot'. Both sides are lowercased, so case doesn't matter.
  const sought = search.trim() ? search.toLowerCase() : ''
  const found = plugins.filter(({ name, type }) =>
    [name, type, describe(type)].some((text) => text.toLowerCase().includes(sought)),
  )
  // Goes through GROUPS and not through the bots, which fixes the order of the headings. Within a
  // group the bots keep the order of `plugins`.
  const groups = GROUPS.map((group) => ({
    label: t(group),
    rows: found.filter(({ type }) => (getDescriptor(type)?.group ?? 'custom') === group),
  })).filter(({ rows }) => rows.length)
  // The row that the Tab key reaches: the selected one, or the first one shown if the search has
  // hidden it. Without this fallback no row could be reached by Tab then.
  const reachable = found.find(({ id }) => id === selectedId) ?? groups[0]?.rows[0]
  return (
    <div className="config-list">
      <div className="pt-3 pr-2 pb-1">
        <SearchInput label={t('search')} value={search} onValueChange={setSearch} />
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the buttons in it */}
      <div className="min-h-0 flex-1 overflow-y-auto pr-2 pb-3" onKeyDown={walkRows}>
        {groups.map(({ label, rows }) => (
          <section key={label} aria-label={label}>
            <h3>{label}</h3>
            {rows.map((plugin) => (
              <PluginRow
                key={plugin.id}
                plugin={plugin}
                isCurrent={plugin.id === selectedId}
                isReachable={plugin === reachable}
              />
            ))}
          </section>
        ))}
        {!groups.length && (
          <EmptyState
            icon={<Puzzle aria-hidden />}
            title={t(plugins.length ? 'noMatch' : 'noPlugins')}
            className="px-2!"
          />
        )}
      </div>
    </div>
  )
}

/**
 * `isCurrent` marks the selection and `isReachable` the place in the tab order. They fall on
 * different rows when the search hides the selected bot.
 */
interface PluginRowProps {
  plugin: PluginInstance
  isCurrent: boolean
  isReachable: boolean
}

function PluginRow({ plugin: { id, name, enabled }, isCurrent, isReachable }: PluginRowProps) {
  const { t } = useTranslation('settings', { keyPrefix: 'plugin' })
  // A bot that has no entry among the statuses counts as stopped. The dot is drawn only for an
  // enabled bot, so a disabled one shows no status at all.
  const { status, reason } = usePluginStore((state) => state.pluginStatuses[id]) ?? { status: 'stopped' }
  return (
    <ListRow
      className="bot-row"
      icon={<BotIcon id={id} />}
      title={name}
      isCurrent={isCurrent}
      isOff={!enabled}
      end={enabled && <i className="config-dot" data-tone={toneOf({ status, reason })} title={t(status)} />}
      actions={
        <Switch
          aria-label={withValue(name, t('enabled'))}
          checked={enabled}
          onCheckedChange={(isOn) => void changePlugin(id, { enabled: isOn })}
        />
      }
      tabIndex={isReachable ? 0 : -1}
      onChoose={() => usePluginStore.getState().setSelectedPlugin(id)}
    />
  )
}
