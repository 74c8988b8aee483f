/*
 * Draws the command palette and carries its search. The typed text comes up from the dialog into
 * `Palette`, which has the conversations' messages searched for it and hands both text and finds
 * to `Groups`. That ranks the items it read when it was mounted and draws a row for each. Choosing
 * a row runs its command and closes the palette.
 */
import { Pin } from 'lucide-react'
import { Fragment, useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useWordSearch } from '../session-list/use-word-search.ts'
import { CommandGroup, CommandItem } from '../ui/Command.tsx'
import { CommandDialog } from '../ui/CommandDialog.tsx'
import { HighlightText } from '../ui/HighlightText.tsx'
import { type PaletteItem, readPalette, searchPalette } from './palette-items.ts'
import { closePalette, usePaletteState } from './palette-state.ts'

export function CommandPalette() {
  const { isOpen, openings } = usePaletteState()
  // The key changes only on opening, which remounts the palette and so drops the old search text.
  // Closing keeps the key.
  return <Palette key={openings} isOpen={isOpen} />
}

function Palette({ isOpen }: { isOpen: boolean }) {
  const { t } = useTranslation(['layout', 'settings'])
  const [search, setSearch] = useState('')
  const { places, state } = useWordSearch(search)
  return (
    <CommandDialog
      open={isOpen}
      onOpenChange={closePalette}
      title={t('settings:shortcuts.commandPalette')}
      description={t('commandPalette.placeholder')}
      label={t('commandPalette.placeholder')}
      emptyText={t(state === 'searching' ? 'sidebar.searchingMessages' : 'commandPalette.noResults')}
      searchesItself
      onSearch={setSearch}
    >
      <Groups search={search} places={places} />
    </CommandDialog>
  )
}

function Groups({ search, places }: { search: string; places: ReadonlyMap<string, string> }) {
  const { t } = useTranslation('layout')
  // Commands and conversations are read once, when the palette opens, so that no row changes under the user's hand.
  const [all] = useState(readPalette)
  // Ranked again when the text or the finds change, since a find can bring in a conversation whose
  // title doesn't match.
  const groups = useMemo(() => searchPalette(all, search, places), [all, search, places])
  return groups.map(({ heading, items }, index) => (
    <Fragment key={heading}>
      {index > 0 && !search && <div role="presentation" className="ui-option-rule" />}
      <CommandGroup heading={t(`commandPalette.${heading}`)}>
        {items.map((item) => (
          <Item key={item.id} {...item} search={search} />
        ))}
      </CommandGroup>
    </Fragment>
  ))
}

function Item({
  id,
  label,
  icon: Icon,
  keys,
  isDestructive,
  session,
  place,
  search,
  run,
}: PaletteItem & { search: string }) {
  const { t } = useTranslation('layout')
  const choose = () => {
    // A command that returns a promise isn't awaited, so the palette closes at once.
    run()
    closePalette()
  }
  // Rows are told apart by `id`, as two conversations may share a title. `data-danger` gets
  // undefined instead of false, which React would write out as an attribute.
  return (
    <CommandItem
      value={id}
      icon={<Icon aria-hidden />}
      shortcut={keys}
      description={place && <HighlightText text={place} pattern={search.trim()} />}
      data-danger={isDestructive || undefined}
      end={
        session && (
          <>
            {session.pinned && <Pin aria-hidden className="size-3" />}
            {t('commandPalette.messages', { count: session.messageCount })}
          </>
        )
      }
      onSelect={choose}
    >
      <span className="block truncate">{label}</span>
    </CommandItem>
  )
}
