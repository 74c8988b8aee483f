import { type ReactNode, useState } from 'react'
import { useTranslation } from 'react-i18next'

/** More rows than anyone reads at once; drawing thousands would hold up the page. */
const ROWS_AT_ONCE = 300

export interface LongListProps<Item> {
  items: Item[]
  children(item: Item, index: number): ReactNode
}

/** The rows of an output, in a box that scrolls by itself. */
export function LongList<Item>({ items, children }: LongListProps<Item>) {
  const { t } = useTranslation('chat')
  const [shown, setShown] = useState(ROWS_AT_ONCE)
  const hidden = items.length - shown
  return (
    <div className="output-list">
      {items.slice(0, shown).map(children)}
      {hidden > 0 && (
        <button type="button" className="output-more" onClick={() => setShown(shown + ROWS_AT_ONCE)}>
          {t('fileChange.moreLines', { count: hidden })}
        </button>
      )}
    </div>
  )
}
