import { useTranslation } from 'react-i18next'
import { goToPlace } from './go-to-place.ts'

/** The number of a note, in the text to which the note belongs. */
export function NoteMark({ number }: { number: string }) {
  const { t } = useTranslation('chat')
  return (
    <sup>
      <button
        type="button"
        data-note-mark={number}
        aria-label={t('answer.footnote', { number })}
        onClick={({ currentTarget }) => goToNote(currentTarget, `[data-note="${number}"]`)}
      >
        {number}
      </button>
    </sup>
  )
}

/** Scrolls from the mark of a note to the note, or back. `place` is a selector within the text. */
export function goToNote(from: Element, place: string) {
  goToPlace(from, (text) => text.querySelector<HTMLElement>(place), 'center')
}
