/*
 * Draws one connection with its state, its small actions and a main button that depends on the
 * state. The state is worked out from the sessions in the store together with the latest test
 * result, which this row keeps for itself. A test therefore changes only its own row, and its
 * result disappears after TEST_MS. Deleting asks first and then goes through the store.
 */
import { Activity, Pencil, Plug, SquareTerminal, Trash2, Unplug } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import type { SshConnection } from '#shared/services/ssh.ts'
import { addressOf } from '#shared/ssh-address.ts'
import { withValue } from '../../../locales/combine.ts'
import { fileFailure } from '../../../locales/file-failure.ts'
import { texts } from '../../../locales/texts.ts'
import { useSshStore } from '../../../stores/ssh-store.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { confirm } from '../../ui/confirm.ts'
import { disconnectAll, openConnection } from '../terminal/open-terminal.ts'
import { MachineMark } from './MachineMark.tsx'
import { MACHINE_TONES, type MachineState, stateOf, TEST_MS, type TestResult } from './machine-state.ts'

/**
 * Needs one key for every MachineState, because the row looks its label up by state. The const
 * assertion keeps the values as literal translation keys instead of plain strings.
 */
const STATE_TEXTS = {
  online: 'list.online',
  connecting: 'connecting',
  reachable: 'list.reachable',
  unreachable: 'list.unreachable',
  offline: 'list.offline',
} as const

export function ConnectionRow({ connection, onEdit }: { connection: SshConnection; onEdit(): void }) {
  const { t } = useTranslation('ssh')
  const { id, name, groupId } = connection
  const group = useSshStore(({ groups }) => groups.find((item) => item.id === groupId)?.name)
  const { isTesting, result, test } = useTest(connection)
  // Sessions come before the test in stateOf: a row with a connected terminal stays online even
  // when a test has just failed. The result counts only when no session there is connected or
  // connecting.
  const state = useSshStore(({ sessions }) => stateOf(connection, Object.values(sessions), result))
  // For a reachable machine the mark gets its tone from MACHINE_TONES, but the state text gets
  // none, so that it looks different from the text of an online one.
  return (
    <li>
      <MachineMark state={state} />
      <div>
        <b className="truncate" title={name}>
          {name}
        </b>
        <small className="truncate" title={addressOf(connection)}>
          <code>{addressOf(connection)}</code>
          {group && ` · ${group}`}
        </small>
      </div>
      <span className="row-actions" data-busy={isTesting || undefined}>
        <IconButton
          size="sm"
          label={withValue(t('testConnection'), name)}
          icon={<Activity />}
          busy={isTesting}
          onClick={test}
        />
        <IconButton
          size="sm"
          label={withValue(t('editConnection'), name)}
          icon={<Pencil />}
          onClick={onEdit}
        />
        <IconButton
          size="sm"
          label={withValue(t('deleteConnection'), name)}
          icon={<Trash2 />}
          onClick={() => void deleteConnection(connection)}
        />
      </span>
      <span className="state" data-tone={state === 'reachable' ? undefined : MACHINE_TONES[state]}>
        {t(STATE_TEXTS[state])}
      </span>
      <span className="main-action">
        <MainAction id={id} state={state} />
      </span>
    </li>
  )
}

/**
 * Only an online machine offers a further terminal and the way to disconnect. All other states
 * share the connect button, which is shown as busy while connecting, so a failed test does not
 * keep anybody from trying.
 */
function MainAction({ id, state }: { id: string; state: MachineState }) {
  const { t } = useTranslation('ssh')
  if (state === 'online') {
    return (
      <>
        <Button size="sm" icon={<SquareTerminal aria-hidden />} onClick={() => openConnection(id)}>
          {t('openTerminal')}
        </Button>
        <IconButton size="sm" label={t('disconnect')} icon={<Unplug />} onClick={() => disconnectAll(id)} />
      </>
    )
  }
  return (
    <Button
      variant="ghost"
      size="sm"
      icon={<Plug aria-hidden />}
      busy={state === 'connecting'}
      onClick={() => openConnection(id)}
    >
      {t('connect')}
    </Button>
  )
}

/**
 * Runs a test on request and holds its result for a limited time. The id is all it needs of the
 * connection.
 */
function useTest({ id }: SshConnection) {
  const [isTesting, setTesting] = useState(false)
  const [result, setResult] = useState<TestResult>()
  // stateOf compares times only when the row renders, so something has to cause a render when the
  // result expires. The timer does this by calling setResult with undefined. For a result stored
  // at 1,000 ms, the state turns to offline from 16,000 ms on. A newer result or unmounting clears
  // the old timer first, so it cannot wipe the newer result early.
  useEffect(() => {
    const timer = result && setTimeout(setResult, TEST_MS, undefined)
    return () => clearTimeout(timer)
  }, [result])
  const test = async () => {
    setTesting(true)
    // A failed test comes back as an answer with an error, so both outcomes reach setResult below
    // and are shown in the row.
    const answer = await useSshStore.getState().testConnection(id)
    setTesting(false)
    setResult({ isReachable: answer.error === undefined, at: Date.now() })
    const t = texts.getFixedT(null, 'ssh')
    if (answer.error === undefined) toast.success(t('connectionSuccess'))
    // A changed key has a dialog of its own, which says more than this notice.
    else if (answer.code !== 'HOST_KEY_CHANGED')
      toast.error(t('connectionFailed'), { description: fileFailure(answer) })
  }
  return { isTesting, result, test: () => void test() }
}

/**
 * Does nothing without a yes. A failure of the store arrives here as an exception, unlike that of
 * a test, and is shown as a notice.
 */
async function deleteConnection({ id, name }: SshConnection): Promise<void> {
  const t = texts.getFixedT(null, 'ssh')
  const isSure = await confirm({
    title: withValue(t('deleteConnection'), name),
    description: t('confirmDelete'),
    confirmLabel: texts.t('action.delete'),
    variant: 'destructive',
  })
  if (!isSure) return
  try {
    await useSshStore.getState().deleteConnection(id)
    toast.success(t('deleted'))
  } catch (error) {
    toast.error(errorMessage(error))
  }
}
