/** The files that the agent has written in this conversation, with the one that is chosen. */
import { File, FileOutput, FilePen, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Badge } from '../../ui/Badge.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { PanelCaption } from '../../ui/PanelHeader.tsx'
import { ArtifactPreview } from './ArtifactPreview.tsx'
import { ArtifactRow, DeletedRow } from './ArtifactRow.tsx'
import { findLatestPath } from './artifacts.ts'
import { useArtifacts } from './use-file-calls.ts'
import './artifacts.css'

export function ArtifactsPanel() {
  const { t } = useTranslation('tavrin')
  const { modified, deleted } = useArtifacts()
  // The path of the chosen file. An empty one stands for no choice, which is why a row without a
  // path can never be current.
  const [selected, setSelected] = useState('')
  // The file that was shown first stays selected as long as it is listed, whatever the agent writes next.
  const isThere = modified.some(({ path }) => path === selected)
  const latest = isThere ? selected : findLatestPath(modified.map(({ latest }) => latest))
  // Setting the state while rendering makes React render again at once, before the children are
  // drawn with the old choice. The comparison ends this: in the next round `latest` equals
  // `selected`.
  if (latest !== selected) setSelected(latest)

  // Deletions alone are enough to show the panel, then with no rows in its upper part.
  if (!modified.length && !deleted.length) {
    return (
      <EmptyState
        icon={<FileOutput />}
        title={t('artifacts.noArtifacts')}
        description={t('artifacts.noArtifactsDesc')}
      />
    )
  }
  const added = modified.filter(({ isNew }) => isNew).length
  // A file that was only shown is in neither count: one new, one edited and one shown file make
  // three rows, but badges of 1 and 1.
  const edited = modified.filter(({ isNew, isShown }) => !isNew && !isShown).length
  // `every` is true for an empty list, so without the length test a conversation with nothing but
  // deletions would get the heading for shown files.
  const isOnlyShown = modified.length > 0 && modified.every(({ isShown }) => isShown)
  // Rows without a path are keyed by their call, since empty keys would collide, and so are
  // deletions, whose paths may repeat. The preview has its path as key, so another file starts
  // unfolded and with fresh state.
  return (
    <div className="artifacts">
      <PanelCaption title={t(isOnlyShown ? 'artifacts.shownFiles' : 'artifacts.modifiedFiles')}>
        {added > 0 && (
          <Badge>
            <File aria-hidden />
            {t('artifacts.new', { count: added })}
          </Badge>
        )}
        {edited > 0 && (
          <Badge>
            <FilePen aria-hidden />
            {t('artifacts.edited', { count: edited })}
          </Badge>
        )}
      </PanelCaption>
      <div className="artifact-rows">
        {modified.map((artifact) => (
          <ArtifactRow
            key={artifact.path || artifact.latest.toolUseId}
            artifact={artifact}
            isCurrent={artifact.path !== '' && artifact.path === selected}
            onChoose={() => setSelected(artifact.path)}
          />
        ))}
      </div>
      {selected && <ArtifactPreview key={selected} path={selected} />}
      {deleted.length > 0 && (
        <>
          <PanelCaption title={t('artifacts.deletedFiles')} isRuled>
            <Badge tone="danger">
              <Trash2 aria-hidden />
              {deleted.length}
            </Badge>
          </PanelCaption>
          <div className="px-1.5 pb-2">
            {deleted.map((artifact) => (
              <DeletedRow key={artifact.latest.toolUseId} artifact={artifact} />
            ))}
          </div>
        </>
      )}
    </div>
  )
}
