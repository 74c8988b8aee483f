import { useTranslation } from 'react-i18next'
import { DiffBlock } from '../diff/DiffBlock.tsx'

export interface EditInput {
  old_string?: unknown
  new_string?: unknown
  explanation?: unknown
}

/** The changes of one file, each with its reason. */
export function MultiEditList({ edits, filePath }: { edits: EditInput[]; filePath: string }) {
  const { t } = useTranslation('chat')
  return edits.map(({ old_string: oldText, new_string: newText, explanation }, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: edits are only ever added at the end
    <div key={index}>
      {edits.length > 1 && (
        <p className="truncate text-xs text-ink-faint">
          {t('toolCall.edit', { number: index + 1, total: edits.length })}
          {typeof explanation === 'string' && ` ${explanation}`}
        </p>
      )}
      {typeof oldText === 'string' && typeof newText === 'string' && (
        <DiffBlock oldStr={oldText} newStr={newText} filePath={filePath} />
      )}
    </div>
  ))
}
