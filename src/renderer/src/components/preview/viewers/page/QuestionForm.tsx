import { type FormEvent, useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { PageQuestion } from '#shared/services/previews.ts'
import { Button } from '../../../ui/Button.tsx'
import { Input } from '../../../ui/Input.tsx'
import { isComposing } from '../../../ui/typing-keys.ts'
import { wasPageJustUsed } from './guard-focus.ts'

/**
 * Takes the place of a previewed page's message boxes. The page waits for the answer, and the rest of the window goes on.
 */
export function QuestionForm({
  kind,
  text,
  value,
  onAnswer,
}: PageQuestion & { onAnswer(value: string | null): void }) {
  const { t } = useTranslation('common')
  const { t: layout } = useTranslation('layout')
  const [typed, setTyped] = useState(value)
  const form = useRef<HTMLFormElement>(null)
  useEffect(() => {
    // Takes the focus from the page alone, and not from a user who types elsewhere.
    if (wasPageJustUsed()) form.current?.querySelector<HTMLElement>('input, [type=submit]')?.focus()
  }, [])
  const answer = (value: string | null) => {
    // Gives the focus back to the page, from which the form has taken it.
    if (form.current?.contains(document.activeElement))
      form.current.parentElement?.querySelector('iframe')?.focus()
    onAnswer(value)
  }
  const submit = (event: FormEvent) => {
    event.preventDefault()
    answer(typed)
  }
  return (
    <form
      ref={form}
      className="page-question"
      onSubmit={submit}
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || isComposing(event)) return
        event.stopPropagation()
        answer(null)
      }}
    >
      {/* Says that the words are the page's, and not the application's. */}
      <small>{layout('preview.page.says')}</small>
      <p>{text}</p>
      {kind === 'prompt' && (
        <Input aria-label={text} value={typed} onChange={({ target }) => setTyped(target.value)} />
      )}
      <div>
        {kind !== 'alert' && <Button onClick={() => answer(null)}>{t('action.cancel')}</Button>}
        <Button type="submit" variant="primary">
          {t('action.confirm')}
        </Button>
      </div>
    </form>
  )
}
