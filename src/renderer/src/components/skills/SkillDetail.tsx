/*
 * Shows the open skill with a bar of actions above its text and files. The text, the edits and the
 * editing mode come from the skills store, and the actions work on the store or through
 * skill-actions; only the versions dialog and the busy mark are local state. The list's tab keys
 * this component by the skill's name, so that local state starts afresh with another skill.
 */
import { Eye, FolderOpen, History, Pencil, RefreshCw, Save, Trash2, Upload, WandSparkles } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { hasEdits, useSkillsStore } from '../../stores/skills-store.ts'
import { Button, IconButton } from '../ui/Button.tsx'
import { ErrorState } from '../ui/EmptyState.tsx'
import { FileListSection } from './FileListSection.tsx'
import { sizeOfAll } from './format.ts'
import { SkillSource } from './SkillText.tsx'
import { deleteSkill, openFolder, publishSkill, saveSkill, syncSkill } from './skill-actions.ts'
import { VersionsDialog } from './VersionsDialog.tsx'

/**
 * Derived from the store's state, so it follows any change to what the store keeps for the open
 * skill.
 */
type Selected = NonNullable<ReturnType<typeof useSkillsStore.getState>['selected']>

export function SkillDetail({ skill }: { skill: Selected }) {
  const { t } = useTranslation('layout', { keyPrefix: 'skillsPage' })
  const { name, isEditing } = skill
  const [showsVersions, setShowsVersions] = useState(false)
  // Names the action that is running, so that only its own button shows as busy.
  const [busy, setBusy] = useState<'publish' | 'sync'>()
  const { setEditing } = useSkillsStore.getState()
  // The mark is removed after the await, so an action passed here is expected to resolve even when
  // it fails.
  const wait = async (what: typeof busy, action: () => Promise<void>) => {
    setBusy(what)
    await action()
    setBusy(undefined)
  }
  // Without a version it serves the button in the header, with one it serves the versions dialog.
  // Both mark the same button as busy.
  const sync = (version?: number) => void wait('sync', () => syncSkill(name, version))
  // Save is also offered in the preview while there are unsaved edits, so leaving the editor does
  // not hide it. It is disabled for blank text: "  " trims to an empty string.
  return (
    <article className="skill-detail" aria-label={name}>
      <header>
        <WandSparkles aria-hidden />
        <h2 className="truncate">{name}</h2>
        {isEditing ? (
          <IconButton label={t('previewMode')} icon={<Eye />} onClick={() => setEditing(false)} />
        ) : (
          <IconButton
            label={t('editMode')}
            icon={<Pencil />}
            disabled={skill.content === undefined}
            onClick={() => setEditing(true)}
          />
        )}
        {(isEditing || hasEdits(skill)) && (
          <Button
            variant="primary"
            icon={<Save aria-hidden />}
            disabled={!hasEdits(skill) || !skill.edited?.trim()}
            onClick={() => void saveSkill()}
          >
            {t('save')}
          </Button>
        )}
        <hr />
        <IconButton
          label={t('publishToMarket')}
          icon={<Upload />}
          busy={busy === 'publish'}
          onClick={() => void wait('publish', () => publishSkill(name))}
        />
        <IconButton
          label={t('syncFromMarket')}
          icon={<RefreshCw />}
          busy={busy === 'sync'}
          onClick={() => sync()}
        />
        <IconButton label={t('versionHistory')} icon={<History />} onClick={() => setShowsVersions(true)} />
        <hr />
        <IconButton label={t('openFolder')} icon={<FolderOpen />} onClick={() => void openFolder(name)} />
        <IconButton label={t('delete')} icon={<Trash2 />} onClick={() => void deleteSkill(name)} />
      </header>
      <Content skill={skill} />
      {showsVersions && (
        <VersionsDialog name={name} onRestore={sync} onClose={() => setShowsVersions(false)} />
      )}
    </article>
  )
}

/**
 * The order of the checks matters: an error comes first, then a text that isn't there yet, and
 * only then the editor or the preview, which both need the content.
 */
function Content({ skill }: { skill: Selected }) {
  const { t } = useTranslation('layout', { keyPrefix: 'skillsPage' })
  const { name, content, edited, files, error, isEditing } = skill
  const { selectSkill, setEditContent } = useSkillsStore.getState()
  if (error !== undefined)
    return <ErrorState title={t('notRead')} description={error} onRetry={() => void selectSkill(name)} />
  // Only undefined counts as not loaded; an empty file goes on to the editor or the preview.
  if (content === undefined) return null
  // An editor that has been emptied holds an empty string, which ?? keeps. With || the old content
  // would jump back in.
  if (isEditing)
    return (
      <textarea
        // biome-ignore lint/a11y/noAutofocus: the user has just asked to write here
        autoFocus
        aria-label="SKILL.md"
        spellCheck={false}
        value={edited ?? content}
        onChange={({ target }) => setEditContent(target.value)}
      />
    )
  // The preview shows unsaved edits too, not only what is stored. The files are listed without
  // reading, so their names are plain text here.
  return (
    <div>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a long text is scrolled with the keys */}
      <pre tabIndex={0}>
        <SkillSource>{edited ?? content}</SkillSource>
      </pre>
      {files.length > 0 && (
        <div className="skill-files">
          <FileListSection
            title={t('skillFiles')}
            count={t('numberAndSize', { number: files.length, size: sizeOfAll(files) })}
            files={files}
          />
        </div>
      )}
    </div>
  )
}
