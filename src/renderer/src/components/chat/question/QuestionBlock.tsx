import { Check } from 'lucide-react'
import { type ReactNode, useEffect, useId, useRef } from 'react'
import { flushSync } from 'react-dom'
import { useTranslation } from 'react-i18next'
import type { AskedQuestion } from '../../../lib/tools/asked-questions.ts'
import { OTHER, takesText, togglePick } from '../../../lib/tools/picked-answers.ts'
import type { PickedAnswer } from '../../../stores/question-store.ts'
import { Textarea } from '../../ui/Textarea.tsx'
import { isComposing } from '../../ui/typing-keys.ts'

export interface QuestionBlockProps {
  question: AskedQuestion
  /** Stands at the right of the question's first line. */
  aside: ReactNode
  answer: PickedAnswer
  onAnswer(answer: PickedAnswer): void
  disabled: boolean
  /** Set when the user comes from another question, whose button had the focus and is gone. */
  takesFocus: boolean
}

export function QuestionBlock({
  question,
  aside,
  answer,
  onAnswer,
  disabled,
  takesFocus,
}: QuestionBlockProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'question' })
  const id = useId()
  const heading = useRef<HTMLHeadingElement>(null)
  const field = useRef<HTMLTextAreaElement>(null)
  useEffect(() => {
    if (takesFocus) (field.current ?? heading.current)?.focus()
  }, [takesFocus])
  const pick = (value: string) => {
    const next = togglePick(question, answer, value)
    // Drawn at once, since the field that comes with "Other" takes the focus next.
    flushSync(() => onAnswer(next))
    if (value === OTHER && next.picks.includes(OTHER)) field.current?.focus()
  }

  const options: Option[] = question.options?.length
    ? [...question.options, { label: t('other'), value: OTHER }]
    : []
  return (
    <fieldset disabled={disabled} aria-labelledby={id}>
      <header>{aside}</header>
      <h3 id={id} ref={heading} tabIndex={-1}>
        {question.question}
      </h3>
      {options.map(({ label, description, value = label }) => (
        <button
          key={value}
          type="button"
          className="question-option"
          data-shape={question.multiSelect ? 'square' : 'round'}
          aria-pressed={answer.picks.includes(value)}
          onClick={() => pick(value)}
        >
          <i aria-hidden>{answer.picks.includes(value) && <Check />}</i>
          <span>
            {label}
            {description && <small>{description}</small>}
          </span>
        </button>
      ))}
      {takesText(question, answer) && (
        <Textarea
          ref={field}
          aria-labelledby={id}
          placeholder={t('typeAnswer')}
          minRows={2}
          className="mx-2 mt-1 w-[calc(100%-16px)]"
          value={answer.text}
          onChange={(event) => onAnswer({ ...answer, text: event.target.value })}
          onKeyDown={(event) => {
            if (event.key !== 'Escape' || isComposing(event)) return
            // The first Escape leaves the field. Only the next one stops the run, and with it the question.
            event.preventDefault()
            heading.current?.focus()
          }}
        />
      )}
    </fieldset>
  )
}

interface Option {
  label: string
  description?: string
  /** What is answered when this option is picked; the label if absent. */
  value?: string
}
