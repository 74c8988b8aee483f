/*
 * Edits a list of folder paths, shown as badges with a remove button and followed by a field for
 * adding one. The list belongs to the caller, which gets a new array through `onChange`; only the
 * text being typed is kept here.
 */
import { X } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button } from '../../ui/Button.tsx'
import { Input } from '../../ui/Input.tsx'
import { isSubmitKey } from '../../ui/typing-keys.ts'

interface ReadPathsProps {
  paths: string[]
  onChange(paths: string[]): void
}

/** Folders that the bot may read although the home folder is closed to it. */
export function ReadPaths({ paths, onChange }: ReadPathsProps) {
  const { t } = useTranslation('settings', { keyPrefix: 'plugin' })
  const [typed, setTyped] = useState('')
  // Adds the trimmed path unless it is blank or already listed: with ['/srv'], typing ' /srv '
  // calls nothing. The field is cleared in each case. Keeping duplicates out matters below, where
  // the path is the React key and removal filters by value.
  const add = () => {
    const path = typed.trim()
    if (path && !paths.includes(path)) onChange([...paths, path])
    setTyped('')
  }
  return (
    <div className="read-paths">
      <span>{t('readablePaths')}</span>
      <small>{t('readablePathsDesc')}</small>
      {paths.length > 0 && (
        <div>
          {paths.map((path) => (
            <span key={path} className="ui-badge" title={path}>
              <span className="truncate">{path}</span>
              <button
                type="button"
                aria-label={t('removePath', { path })}
                onClick={() => onChange(paths.filter((other) => other !== path))}
              >
                <X aria-hidden />
              </button>
            </span>
          ))}
        </div>
      )}
      <div>
        <Input
          aria-label={t('readablePaths')}
          value={typed}
          placeholder="/home/user/docs"
          spellCheck={false}
          onChange={({ target }) => setTyped(target.value)}
          onKeyDown={(event) => isSubmitKey(event) && add()}
        />
        <Button onClick={add}>{t('addPath')}</Button>
      </div>
    </div>
  )
}
