/*
 * Lets the user edit the global memory file in a text field, with buttons to reload, save and
 * reset it. Text, file state and actions come from `useMemoryFile`; the panel decides from them
 * what is shown and which actions are possible. A file that does not exist yet is announced by a
 * notice, and the editor then holds a template.
 */
import { Info, RotateCw, Save } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { Button } from '../../ui/Button.tsx'
import { Field } from '../../ui/Field.tsx'
import { Notice } from '../../ui/Notice.tsx'
import { Textarea } from '../../ui/Textarea.tsx'
import { isSaveKey } from '../../ui/typing-keys.ts'
import { PanelHeading } from '../page/PanelHeading.tsx'
import { useMemoryFile } from './use-memory-file.ts'

export function MemoryPanel() {
  const { t, i18n } = useTranslation('settings', { keyPrefix: 'memory' })
  const { path, isMissing, savedAt, text, setText, isEdited, doing, reload, save, reset } = useMemoryFile()
  // A missing file can be saved without an edit, which creates it from the template. `saving` is
  // not excluded here, so the handler for the save key tests `doing` as well.
  const canSave = doing !== 'loading' && (isEdited || isMissing)
  const heading = <PanelHeading title={t('title')}>{t('subtitle')}</PanelHeading>
  // Only the heading shows until it is known whether there is a memory file, and where.
  if (doing === 'loading' && path === undefined) return heading
  // If the first load fails, `doing` is cleared while `path` is still undefined, so the panel
  // appears with the text for an unavailable path and can be reloaded. Beside the label, unsaved
  // changes take precedence over the time of the last save. That time is known only for saves
  // since the panel was opened; before one, the file is called up to date.
  return (
    <>
      {heading}
      <div className="flex items-center gap-3">
        <div className="min-w-0 flex-1">
          <div className="text-xs text-ink-faint">{t('pathLabel')}</div>
          <code className="text-xs break-all">{path || t('pathUnavailable')}</code>
        </div>
        <Button
          icon={<RotateCw aria-hidden />}
          busy={doing === 'loading'}
          disabled={doing === 'saving'}
          onClick={() => void reload()}
        >
          {t('reloadAction')}
        </Button>
      </div>
      {isMissing && (
        <Notice tone="warning" icon={<Info aria-hidden />} className="mt-3">
          {t('missingFileHint')}
        </Notice>
      )}
      <p className="mt-2 text-xs text-ink-faint">{t('effectiveHint')}</p>
      <Field
        className="mt-5"
        label={t('editorLabel')}
        aside={
          isEdited
            ? t('unsavedChanges')
            : savedAt
              ? t('lastSavedAt', { time: savedAt.toLocaleString(i18n.language) })
              : t('upToDate')
        }
      >
        {(control) => (
          <Textarea
            {...control}
            // A long file scrolls within the text field.
            minRows={20}
            maxRows={30}
            className="min-h-105! font-mono text-xs!"
            spellCheck={false}
            value={text}
            placeholder={t('editorPlaceholder')}
            onChange={({ target }) => setText(target.value)}
            onKeyDown={(event) => {
              // Other keys keep their usual effect. The save key is held back from the browser
              // even when there is nothing to save, so that its own dialog for saving the page
              // does not open.
              if (!isSaveKey(event)) return
              event.preventDefault()
              if (canSave && !doing) void save()
            }}
          />
        )}
      </Field>
      <div className="mt-3 flex gap-2">
        <Button
          variant="primary"
          icon={<Save aria-hidden />}
          busy={doing === 'saving'}
          disabled={!canSave}
          onClick={() => void save()}
        >
          {t(doing === 'saving' ? 'savingAction' : 'saveAction')}
        </Button>
        <Button disabled={doing !== undefined || !isEdited} onClick={reset}>
          {t('resetAction')}
        </Button>
      </div>
    </>
  )
}
