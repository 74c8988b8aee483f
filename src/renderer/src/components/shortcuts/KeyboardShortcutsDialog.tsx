/*
 * Dialog that lists the keyboard shortcuts by group. The UI store decides whether it is open, and
 * the dialog reports opening and closing back through setShortcutsOpen. The rows come from the
 * shared shortcuts list, so a new entry there appears here if its group is among those shown.
 */
import { useTranslation } from 'react-i18next'
import { type ShortcutGroup, shortcuts } from '../../features/shortcuts.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { nameKeys } from '../ui/command-key.ts'
import { Dialog } from '../ui/Dialog.tsx'

/**
 * Sets the order of the sections. A shortcut whose group is not listed here is not shown, and each
 * name is also the key of its heading's text.
 */
const GROUPS: ShortcutGroup[] = ['general', 'navigation', 'chatGroup', 'toolPermissions']

export function KeyboardShortcutsDialog() {
  const { t } = useTranslation('settings')
  const isOpen = useUIStore((state) => state.shortcutsOpen)
  // Filtering keeps the order of the shortcuts list within each group.
  const groups = GROUPS.map((group) => ({
    group,
    items: shortcuts.filter((shortcut) => shortcut.group === group),
  }))
  // Groups without shortcuts are dropped, so no heading stands alone. A label serves as both text
  // key and React key, so it must be unique within its group.
  return (
    <Dialog
      open={isOpen}
      onOpenChange={useUIStore.getState().setShortcutsOpen}
      title={t('shortcuts.title')}
      description={t('shortcuts.subtitle')}
      className="max-h-[80vh]"
    >
      {groups
        .filter(({ items }) => items.length > 0)
        .map(({ group, items }) => (
          <section
            key={group}
            aria-labelledby={`shortcuts-${group}`}
            className="border-line py-3 first:pt-1.5 not-first:border-t"
          >
            <h3 id={`shortcuts-${group}`} className="mb-1 text-xs font-medium text-ink-faint">
              {t(`shortcuts.${group}`)}
            </h3>
            <dl>
              {items.map(({ keys, label }) => (
                <div key={label} className="flex min-h-7 items-center gap-3">
                  <dt className="min-w-0 flex-1">{t(`shortcuts.${label}`)}</dt>
                  <dd className="ui-keys">
                    <kbd>{nameKeys(keys)}</kbd>
                  </dd>
                </div>
              ))}
            </dl>
          </section>
        ))}
    </Dialog>
  )
}
