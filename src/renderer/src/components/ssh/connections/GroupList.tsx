/*
 * Lists the groups beside the connections, with a first row that stands for all of them. Each
 * group can be folded, chosen, renamed or deleted, and shows its connections below it while open.
 * Choosing and renaming are passed up to the parent, whereas folding is kept here and deleting
 * goes to the store after a question. Clicking a connection below a group opens it directly
 * instead of choosing it.
 */
import { ChevronRight, Pencil, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import type { SshConnection, SshGroup } from '#shared/services/ssh.ts'
import { withValue } from '../../../locales/combine.ts'
import { texts } from '../../../locales/texts.ts'
import { useSshStore } from '../../../stores/ssh-store.ts'
import { IconButton } from '../../ui/Button.tsx'
import { confirm } from '../../ui/confirm.ts'
import { ListRow } from '../../ui/ListRow.tsx'
import { PanelCaption } from '../../ui/PanelHeader.tsx'
import { openConnection } from '../terminal/open-terminal.ts'
import { MachineMark } from './MachineMark.tsx'
import { stateOf } from './machine-state.ts'

interface GroupListProps {
  /** Null stands for all connections. */
  chosen: string | null
  onChoose(groupId: string | null): void
  /**
   * Only asks for the rename; the dialog for it belongs to the parent.
   */
  onRename(group: SshGroup): void
}

export function GroupList({ chosen, onChoose, onRename }: GroupListProps) {
  const { t } = useTranslation('ssh')
  const groups = useSshStore((state) => state.groups)
  const connections = useSshStore((state) => state.connections)
  // Holds the ids of closed groups rather than open ones, so a new group starts open without being
  // entered here. An id left behind by a deleted group matches no row and does no harm. Nothing is
  // saved: after mounting again, all groups are open.
  const [folded, setFolded] = useState<string[]>([])
  // Works on the list passed to the updater, so quick clicks build on each other. With a and b
  // folded, toggling a leaves b, and toggling it again gives b, a; the order has no meaning.
  const toggle = (id: string) =>
    setFolded((ids) => (ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id]))
  return (
    <aside className="machines-side">
      <PanelCaption title={t('groups')} />
      <div className="machine-groups">
        <ListRow
          title={t('list.allConnections')}
          isCurrent={chosen === null}
          end={String(connections.length)}
          onChoose={() => onChoose(null)}
        />
        {groups.map((group) => (
          <Group
            key={group.id}
            group={group}
            connections={connections.filter(({ groupId }) => groupId === group.id)}
            isChosen={chosen === group.id}
            isOpen={!folded.includes(group.id)}
            onToggle={() => toggle(group.id)}
            onChoose={() => onChoose(group.id)}
            onRename={() => onRename(group)}
          />
        ))}
      </div>
    </aside>
  )
}

interface GroupProps {
  group: SshGroup
  /**
   * Already filtered to this group by the parent. Connections without a group appear under none of
   * them and count only in the row for all connections.
   */
  connections: SshConnection[]
  isChosen: boolean
  isOpen: boolean
  onToggle(): void
  onChoose(): void
  onRename(): void
}

/**
 * The arrow and the row are separate buttons on purpose: folding does not change which group is
 * chosen, and choosing does not unfold it.
 */
function Group({ group, connections, isChosen, isOpen, onToggle, onChoose, onRename }: GroupProps) {
  // The first namespace is the default one, so keys from common need their prefix, as the delete
  // label below has.
  const { t } = useTranslation(['ssh', 'common'])
  return (
    <>
      <div className="machine-group">
        <button
          type="button"
          className="fold"
          aria-label={group.name}
          aria-expanded={isOpen}
          onClick={onToggle}
        >
          <ChevronRight aria-hidden />
        </button>
        <ListRow
          title={group.name}
          isCurrent={isChosen}
          end={String(connections.length)}
          onChoose={onChoose}
          actions={
            <span className="machine-group-actions">
              <IconButton
                size="sm"
                label={withValue(t('groupDialog.rename'), group.name)}
                icon={<Pencil />}
                onClick={onRename}
              />
              <IconButton
                size="sm"
                label={withValue(t('common:action.delete'), group.name)}
                icon={<Trash2 />}
                onClick={() => void deleteGroup(group)}
              />
            </span>
          }
        />
      </div>
      {isOpen && connections.map((connection) => <Member key={connection.id} connection={connection} />)}
    </>
  )
}

function Member({ connection }: { connection: SshConnection }) {
  const { id, name } = connection
  // No test result is passed, as tests belong to the rows of the main list. Only online,
  // connecting or offline can come out here, and the mark below shows connecting as offline too,
  // so a dot appears only for a connected terminal.
  const state = useSshStore(({ sessions }) => stateOf(connection, Object.values(sessions), undefined))
  return (
    <ListRow
      className="machine-member"
      icon={<MachineMark state={state === 'online' ? state : 'offline'} />}
      title={name}
      onChoose={() => openConnection(id)}
    />
  )
}

/**
 * Needs no word to the parent when the chosen group is deleted: once the store no longer lists it,
 * ConnectionList finds no group for its id and shows all connections.
 */
async function deleteGroup({ id, name }: SshGroup): Promise<void> {
  const t = texts.getFixedT(null, 'ssh')
  const isSure = await confirm({
    title: withValue(t('deleteGroup'), name),
    description: t('confirmDeleteGroup'),
    confirmLabel: texts.t('action.delete'),
    variant: 'destructive',
  })
  if (!isSure) return
  try {
    await useSshStore.getState().deleteGroup(id)
    toast.success(t('groupDeleted'))
  } catch (error) {
    // A refusal by the store ends here as a notice, because the click handler does not wait for
    // the promise and nobody else would catch it.
    toast.error(errorMessage(error))
  }
}
