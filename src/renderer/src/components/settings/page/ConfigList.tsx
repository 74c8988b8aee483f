import { Plus } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { IconButton } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { ListRow } from '../../ui/ListRow.tsx'
import { SearchInput } from '../../ui/SearchInput.tsx'
import { walkRows } from './walk-rows.ts'

export interface ConfigListProps<Entry> {
  entries: Entry[]
  selectedId: string | undefined
  onSelect(id: string): void
  onAdd(): void
  texts: { search: string; add: string; enabled: string; disabled: string }
  /** Texts that the search looks through beside the entry's name. */
  searchedTexts?(entry: Entry): string[]
  icon(entry: Entry): ReactNode
  /** The mark that shows the state of an entry in use. */
  state(entry: Entry): ReactNode
  /** Shown in place of the rows while there is no entry. */
  empty?: ReactNode
}

/** Lists what can be configured, in use or not. The search hides rows, never the entry that is being configured. */
export function ConfigList<Entry extends { id: string; name: string; enabled: boolean }>({
  entries,
  selectedId,
  onSelect,
  onAdd,
  texts,
  searchedTexts,
  icon,
  state,
  empty,
}: ConfigListProps<Entry>) {
  const { t } = useTranslation('settings')
  const [search, setSearch] = useState('')
  const list = useRef<HTMLDivElement>(null)
  const sought = search.trim() ? search.toLowerCase() : ''
  const found = entries.filter((entry) =>
    [entry.name, ...(searchedTexts?.(entry) ?? [])].some((text) => text.toLowerCase().includes(sought)),
  )
  const groups = [
    { heading: texts.enabled, rows: found.filter(({ enabled }) => enabled) },
    { heading: texts.disabled, rows: found.filter(({ enabled }) => !enabled) },
  ].filter(({ rows }) => rows.length > 0)
  const reachable = found.find(({ id }) => id === selectedId) ?? groups[0]?.rows[0]

  // The entry that was being configured was deleted, and the focus went with it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: looks whenever there are more or fewer
  useEffect(() => {
    if (document.activeElement !== document.body) return
    const row = list.current?.querySelector<HTMLElement>('.ui-row-main[tabindex="0"]')
    const button = row ?? list.current?.querySelector('button')
    button?.focus()
  }, [entries.length])

  return (
    <div ref={list} className="config-list">
      <div className="flex gap-1 pt-3 pr-2 pb-1">
        <SearchInput label={texts.search} value={search} onValueChange={setSearch} />
        <IconButton label={texts.add} icon={<Plus />} onClick={onAdd} />
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the buttons in it */}
      <div className="min-h-0 flex-1 overflow-y-auto pr-2 pb-3" onKeyDown={walkRows}>
        {groups.map(({ heading, rows }) => (
          <section key={heading} aria-label={heading}>
            <h3>{heading}</h3>
            {rows.map((entry) => (
              <ListRow
                key={entry.id}
                icon={icon(entry)}
                title={entry.name}
                isCurrent={entry.id === selectedId}
                ref={entry.id === selectedId ? bringIntoSight : undefined}
                isOff={!entry.enabled}
                end={entry.enabled && state(entry)}
                tabIndex={entry === reachable ? 0 : -1}
                onChoose={() => onSelect(entry.id)}
              />
            ))}
          </section>
        ))}
        {!entries.length && empty}
        {entries.length > 0 && !found.length && (
          <EmptyState title={t('provider.noMatchResults')} className="px-2!" />
        )}
      </div>
    </div>
  )
}

/** The row of an entry that was just added can be far below. */
const bringIntoSight = (row: HTMLElement | null) => row?.scrollIntoView({ block: 'nearest' })
