import { Pin } from 'lucide-react'
import { Fragment, useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { CommandGroup, CommandItem, useCommandSearch } from '../ui/Command.tsx'
import { CommandDialog } from '../ui/CommandDialog.tsx'
import { type PaletteItem, readPalette, searchPalette } from './palette-items.ts'
import { closePalette, usePaletteState } from './palette-state.ts'

export function CommandPalette() {
  const { t } = useTranslation(['layout', 'settings'])
  const { isOpen, openings } = usePaletteState()
  return (
    <CommandDialog
      key={openings}
      open={isOpen}
      onOpenChange={closePalette}
      title={t('settings:shortcuts.commandPalette')}
      description={t('commandPalette.placeholder')}
      label={t('commandPalette.placeholder')}
      emptyText={t('commandPalette.noResults')}
      searchesItself
    >
      <Groups />
    </CommandDialog>
  )
}

function Groups() {
  const { t } = useTranslation('layout')
  const search = useCommandSearch()
  // Read when the palette opens: until it closes nothing changes below the user's hand.
  const [all] = useState(readPalette)
  const groups = useMemo(() => searchPalette(all, search), [all, search])
  return groups.map(({ heading, items }, index) => (
    <Fragment key={heading}>
      {index > 0 && !search && <div role="presentation" className="ui-option-rule" />}
      <CommandGroup heading={t(`commandPalette.${heading}`)}>
        {items.map((item) => (
          <Item key={item.id} {...item} />
        ))}
      </CommandGroup>
    </Fragment>
  ))
}

function Item({ id, label, icon: Icon, keys, isDestructive, session, run }: PaletteItem) {
  const choose = () => {
    run()
    closePalette()
  }
  return (
    <CommandItem
      value={id}
      icon={<Icon aria-hidden />}
      shortcut={keys}
      data-danger={isDestructive || undefined}
      end={
        session && (
          <>
            {session.pinned && <Pin aria-hidden className="size-3" />}
            {session.messageCount}msg
          </>
        )
      }
      onSelect={choose}
    >
      <span className="block truncate">{label}</span>
    </CommandItem>
  )
}
