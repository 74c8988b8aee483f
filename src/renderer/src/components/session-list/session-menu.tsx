/*
 * Builds the entries of one conversation's menu as plain data, from a snapshot of the conversation
 * and of the stores. Exporting and duplicating go through `tellAfter`, which waits for the result
 * before it tells of success, while pinning and switching the mode tell at once. Clearing and
 * deleting are handed on without a message, since they ask, tell and offer the undo themselves.
 */
import {
  Braces,
  Copy,
  Download,
  Eraser,
  FileJson,
  type LucideIcon,
  Pencil,
  Pin,
  PinOff,
  Trash2,
} from 'lucide-react'
import { toast } from 'sonner'
import { exportAsJson, handleExport } from '../../lib/session-export/export-session.ts'
import type { sidebar_toast } from '../../locales/en/layout/sidebar.ts'
import { texts } from '../../locales/texts.ts'
import type { ListedSession } from '../../stores/chat/session-list.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { modes, shownModes } from '../layout/modes.ts'
import type { MenuEntries } from '../ui/menu-entries.ts'
import { clearMessages, deleteSession } from './delete-session.ts'

/** What can be done with one conversation of the list. */
export function sessionMenu(session: ListedSession, onRename: () => void): MenuEntries {
  const { id, mode, pinned } = session
  // Without messages, the entries for exporting, duplicating and clearing become `false`, and so
  // does the rule above clearing.
  const hasMessages = session.messageCount > 0
  const { duplicateSession, togglePinSession, updateSessionMode } = useChatStore.getState()
  // Keys without a prefix are looked up in `layout`, the first namespace; the others need
  // `common:`.
  const t = texts.getFixedT(null, ['layout', 'common'])
  const icon = (Icon: LucideIcon) => <Icon aria-hidden />
  // A mode that is not in the list still gets an icon.
  const ModeIcon = modes.find(({ value }) => value === mode)?.icon ?? Braces
  return [
    { label: t('common:action.rename'), icon: icon(Pencil), onSelect: onRename },
    hasMessages && {
      label: t('sidebar.exportAsMarkdown'),
      icon: icon(Download),
      onSelect: () => void tellAfter(handleExport(id), 'exportedOne'),
    },
    hasMessages && {
      label: t('sidebar.exportAsJson'),
      icon: icon(FileJson),
      onSelect: () => void tellAfter(exportAsJson(id), 'exportedAsJson'),
    },
    hasMessages && {
      label: t('common:action.duplicate'),
      icon: icon(Copy),
      onSelect: () => void tellAfter(duplicateSession(id), 'sessionDuplicated'),
    },
    hasMessages && { type: 'rule' },
    hasMessages && {
      label: t('sidebar.clearMessages'),
      icon: icon(Eraser),
      onSelect: () => void clearMessages(id),
    },
    {
      label: pinned ? t('common:action.unpin') : t('sidebar.pinToTop'),
      icon: icon(pinned ? PinOff : Pin),
      onSelect() {
        togglePinSession(id)
        // `pinned` still holds the value from before the toggle: a conversation that was pinned is
        // now unpinned, so `true` leads to `unpinned`.
        tell(pinned ? 'unpinned' : 'pinnedMsg')
      },
    },
    {
      type: 'submenu',
      label: t('sidebar.switchMode'),
      icon: icon(ModeIcon),
      entries: shownModes(useSettingsStore.getState().devMode).map(({ value, labelKey, icon: Icon }) => ({
        label: t(`common:${labelKey}`),
        icon: icon(Icon),
        disabled: value === mode,
        onSelect() {
          // The message names the mode, which `tell` could not do, as it passes no values to the
          // text.
          updateSessionMode(id, value)
          toast.success(t('sidebar_toast.switchedMode', { mode: t(`common:${labelKey}`) }))
        },
      })),
    },
    { type: 'rule' },
    {
      label: t('common:action.delete'),
      icon: icon(Trash2),
      destructive: true,
      onSelect: () => void deleteSession(id),
    },
  ]
}

const tell = (key: keyof typeof sidebar_toast) =>
  toast.success(texts.t(`sidebar_toast.${key}`, { ns: 'layout' }))

/** Tells of a success only, since an action that fails has told so itself. */
async function tellAfter(action: Promise<unknown>, key: keyof typeof sidebar_toast): Promise<void> {
  // An action reports failure by a falsy result, and then no success is shown.
  if (await action) tell(key)
}
