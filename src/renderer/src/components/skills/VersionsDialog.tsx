/*
 * Lists the published versions of one skill, lets the user read the SKILL.md of each, and hands
 * the chosen version to the caller. The outer dialog holds the text being read and swaps the list
 * for it; the inner list fetches its own data and reports clicks upwards. Failed calls are turned
 * into answers with an error, so both parts handle them as ordinary values. Nothing is restored
 * here: the choice goes out through onRestore.
 */
import { Eye } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import type { OrFailed } from '#shared/answers.ts'
import type { SkillVersion } from '#shared/services/skills.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { asFailed } from '../../base/ipc/or-failed.ts'
import { withValue } from '../../locales/combine.ts'
import { explainSkillFailure } from '../../stores/skills/explain-skill-failure.ts'
import { useSkillsStore } from '../../stores/skills-store.ts'
import { Button, IconButton } from '../ui/Button.tsx'
import { Dialog } from '../ui/Dialog.tsx'
import { EmptyState, ErrorState } from '../ui/EmptyState.tsx'
import { Spinner } from '../ui/Spinner.tsx'
import { SkillText } from './SkillText.tsx'
import { showTime } from './skill-actions.ts'

interface VersionsDialogProps extends Pick<VersionsProps, 'name' | 'onRestore'> {
  onClose(): void
}

/** The published versions of a skill, newest first. Taking one is reviewed like an install. */
export function VersionsDialog({ name, onRestore, onClose }: VersionsDialogProps) {
  const { t } = useTranslation('layout', { keyPrefix: 'skillsPage' })
  // While this is undefined, the list is shown. A version and its text are set together, so the
  // title always fits the text.
  const [viewed, setViewed] = useState<{ version: number; text: string }>()
  const view = async (version: number) => {
    const answer = await ipcClient
      .invoke('SkillsService.downloadMarketVersion', { name, version })
      .catch(asFailed)
    // Ends up as false after a failed call and undefined without a SKILL.md. The check for a
    // string below lets an empty file through, which a check for truth would report as missing.
    const text = answer.error === undefined && answer.files.find(({ path }) => path === 'SKILL.md')?.content
    if (typeof text === 'string') setViewed({ version, text })
    else
      toast.error(
        t('versionFailed', {
          error: answer.error === undefined ? t('noSkillMd') : explainSkillFailure(answer),
        }),
      )
  }
  // Closes this dialog before passing the choice on. An undefined version is passed on as it is
  // and stands for the newest.
  const restore = (version?: number) => {
    onClose()
    onRestore(version)
  }
  // Opening a text unmounts the list, so going back mounts it anew and asks the server again.
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={t('versionHistory')}
      description={viewed && withValue(t('versionContent'), `v${viewed.version}`)}
      footer={
        <>
          {viewed && <Button onClick={() => setViewed(undefined)}>{t('back')}</Button>}
          <Button onClick={onClose}>{t('cancel')}</Button>
        </>
      }
    >
      {viewed ? (
        <pre className="skill-source">
          <SkillText>{viewed.text}</SkillText>
        </pre>
      ) : (
        <Versions name={name} onView={view} onRestore={restore} />
      )}
    </Dialog>
  )
}

interface VersionsProps {
  name: string
  onView(version: number): Promise<void>
  /** Restores a version; without a number, the newest. */
  onRestore(version?: number): void
}

function Versions({ name, onView, onRestore }: VersionsProps) {
  const { t } = useTranslation('layout', { keyPrefix: 'skillsPage' })
  // Undefined means that the answer is still awaited, and shows the spinner.
  const [answer, setAnswer] = useState<OrFailed<{ versions: SkillVersion[] }>>()
  const isUnpublished = useSkillsStore(({ syncStates }) => syncStates[name] === 'unpublished')
  // Its value is not shown; a change only makes the effect run again.
  const [attempt, setAttempt] = useState(0)
  const [opening, setOpening] = useState<number>()
  // A failed download is reported by onView and does not reject, so the button stops being busy in
  // that case too.
  const view = async (version: number) => {
    setOpening(version)
    await onView(version)
    setOpening(undefined)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: asks again with each attempt
  useEffect(() => {
    // Aborting cancels the call and also marks its answer as stale, so a late one cannot overwrite
    // the list of another name or attempt.
    const leave = new AbortController()
    ipcClient
      .invoke('SkillsService.listMarketVersions', { name }, leave.signal)
      .catch(asFailed)
      .then((answer) => leave.signal.aborted || setAnswer(answer))
    return () => leave.abort()
  }, [name, attempt])

  if (!answer)
    return (
      <div className="skill-waiting">
        <Spinner className="size-6" />
      </div>
    )
  if (answer.error !== undefined) {
    if (answer.code === 'NO_SERVER')
      return <EmptyState title={t('noServer')} description={t('noServerDesc')} />
    // The request failed, but a skill known to be unpublished has no versions to list, so this is
    // explained instead of offering a retry.
    if (isUnpublished) return <EmptyState title={t('notShared')} description={t('notSharedDesc')} />
    // Clearing the answer brings the spinner back, and the new attempt number sends the request.
    const retry = () => {
      setAnswer(undefined)
      setAttempt(attempt + 1)
    }
    return (
      <ErrorState title={t('versionsFailed')} description={explainSkillFailure(answer)} onRetry={retry} />
    )
  }
  if (!answer.versions.length) return <EmptyState title={t('noVersions')} />
  // Taken by number, not by place in the list. With versions 3, 2 and 1, the row of 3 offers a
  // sync and passes no number, while the row of 2 passes 2. The check for an empty list has to
  // come first, since Math.max of nothing is -Infinity.
  const newest = Math.max(...answer.versions.map(({ version }) => version))
  return (
    <ul>
      {answer.versions.map(({ version, description, created_at, created_by }) => (
        <li key={version} className="skill-version">
          <code>v{version}</code>
          <div>
            {description}
            <small>{t('versionBy', { time: showTime(created_at), who: created_by })}</small>
          </div>
          <IconButton
            label={t('showVersion', { version })}
            icon={<Eye />}
            busy={opening === version}
            onClick={() => void view(version)}
          />
          <Button onClick={() => onRestore(version === newest ? undefined : version)}>
            {t(version === newest ? 'sync' : 'restore')}
          </Button>
        </li>
      ))}
    </ul>
  )
}
