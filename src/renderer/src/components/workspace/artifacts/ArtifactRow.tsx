/*
 * Draws the rows of the artifact list, one kind for files that were written or shown and one for
 * deletions. Both build on the same path line and status mark, and both fall back to a text for an
 * unknown name or path. What a row offers depends on what is known: without a path there is
 * nothing to choose or copy, and without a viewer nothing to open.
 */
import { CircleCheck, Eye, File, FilePen, Trash2 } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { withValue } from '../../../locales/combine.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { shortName } from '../../preview/file-name.ts'
import { IconButton } from '../../ui/Button.tsx'
import { CopyButton } from '../../ui/CopyButton.tsx'
import { ListRow } from '../../ui/ListRow.tsx'
import type { Artifact } from './artifacts.ts'
import { hasViewer, useArtifactFile } from './use-artifact-file.ts'

interface ArtifactRowProps {
  artifact: Artifact
  isCurrent: boolean
  onChoose(): void
}

export function ArtifactRow({ artifact, isCurrent, onChoose }: ArtifactRowProps) {
  const { t } = useTranslation('tavrin')
  const { path, isNew, isShown, count } = artifact
  const file = useArtifactFile(path)
  // Also serves as the flag for the eye button and the double click: both are absent when it is
  // undefined. The preview gets the resolved file and its connection, not the path as the agent
  // wrote it.
  const open = hasViewer(path)
    ? () => useUIStore.getState().openFilePreview(file.filePath, undefined, file.sshConnectionId)
    : undefined
  // A file that was only shown looks like a new one; the pen and the warning tone are left for
  // edits of files that the agent did not create.
  return (
    <ListRow
      icon={isNew || isShown ? <File aria-hidden /> : <FilePen aria-hidden />}
      tone={isNew || isShown ? 'info' : 'warning'}
      title={shortName(path) || t('artifacts.unknownName')}
      description={<PathLine path={path} count={count} />}
      isCurrent={isCurrent}
      onChoose={path ? onChoose : undefined}
      onDoubleClick={open}
      actions={
        <>
          {open && (
            <IconButton
              label={withValue(t('artifacts.openInPreview'), shortName(path))}
              icon={<Eye />}
              size="sm"
              onClick={open}
            />
          )}
          <DoneMark {...artifact} />
          {path && (
            <CopyButton iconOnly text={path} label={withValue(t('artifacts.copyPath'), shortName(path))} />
          )}
        </>
      }
    />
  )
}

/**
 * The count is fixed at 1, since `findArtifacts` makes an artifact of every deletion: a path
 * deleted twice has two rows.
 */
export function DeletedRow({ artifact }: { artifact: Artifact }) {
  const { t } = useTranslation('tavrin')
  const { path } = artifact
  return (
    <ListRow
      icon={<Trash2 aria-hidden />}
      tone="danger"
      isOff
      title={<s>{shortName(path) || t('artifacts.unknownName')}</s>}
      description={<PathLine path={path} count={1} />}
      actions={
        <>
          <DoneMark {...artifact} />
          {path && (
            <CopyButton iconOnly text={path} label={withValue(t('artifacts.copyPath'), shortName(path))} />
          )}
        </>
      }
    />
  )
}

/**
 * `bdi` keeps the writing direction of the path apart from that of the line around it. A count of
 * 3 adds " · 3x", a count of 1 adds nothing.
 */
function PathLine({ path, count }: { path: string; count: number }) {
  const { t } = useTranslation('tavrin')
  return (
    <span className="path block" title={path}>
      <bdi>
        {path || t('artifacts.unknownPath')}
        {count > 1 && ` · ${count}x`}
      </bdi>
    </span>
  )
}

function DoneMark({ latest: { status } }: Artifact) {
  const { t } = useTranslation('chat')
  const label = t(`toolCall.callStatus.${status}`)
  return <CircleCheck role="img" aria-label={label} className="size-3.5 shrink-0 text-success" />
}
