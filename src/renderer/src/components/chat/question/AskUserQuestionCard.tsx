import { Check, ChevronLeft, ChevronRight, TriangleAlert } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { REST_LEFT_OPEN, tellAnswers, WRITTEN_INSTEAD } from '../../../lib/tools/ask-user-tool.ts'
import { type AskedQuestion, readQuestions } from '../../../lib/tools/asked-questions.ts'
import { collectAnswers, isAnswered, NO_ANSWER } from '../../../lib/tools/picked-answers.ts'
import { isEnding } from '../../../stores/chat/call-endings.ts'
import {
  answerQuestions,
  noteBegunAnswers,
  type PickedAnswer,
  useQuestionStore,
} from '../../../stores/question-store.ts'
import { announce } from '../../ui/announce.ts'
import { Button } from '../../ui/Button.tsx'
import { StatusDot } from '../../ui/StatusDot.tsx'
import { ToneBox } from '../../ui/ToneBox.tsx'
import { focusComposer } from '../composer/composer-field.ts'
import type { ToolCallView } from '../tool-call/call-view.ts'
import { failureText } from '../tool-call/failure-text.ts'
import { outputAsString } from '../tool-output/output-content.ts'
import { QuestionBlock } from './QuestionBlock.tsx'
import './question.css'

/** Questions of the agent: one after the other until they are answered, then what was. */
export function AskUserQuestionCard({ toolUseId = '', input, output, status, failure }: ToolCallView) {
  const { t } = useTranslation('chat')
  const answers = useQuestionStore((state) => state.answers[toolUseId])
  // The call has taken them a moment before its result is there: the question must not come back for it.
  const [given, setGiven] = useState(answers)
  if (answers && answers !== given) setGiven(answers)
  // Without an answer of the tool it was stopped: what it asked can still be read.
  if (failure && !isEnding(failure)) {
    return (
      <ToneBox tone="danger" mark={<TriangleAlert aria-hidden />} title={t('error.label')}>
        {failureText(failure)}
      </ToneBox>
    )
  }
  const isWrittenInstead = output === WRITTEN_INSTEAD
  if (status === 'completed' && output?.length && !isWrittenInstead) {
    const told = outputAsString(output) ?? ''
    const isPart = told.endsWith(REST_LEFT_OPEN)
    return (
      <ToneBox
        tone="success"
        mark={<Check aria-hidden />}
        title={t(isPart ? 'question.answeredInPart' : 'question.answered')}
      >
        {/* Its title says so already. */}
        {told
          .replace(/^User answered:\s*/, '')
          .replace(REST_LEFT_OPEN, '')
          .trimEnd()}
      </ToneBox>
    )
  }
  const questions = readQuestions(input.questions)
  // Calls before it may still run: then the answers wait for their turn, and not the user.
  const isWaiting = status === 'running' || status === 'waiting'
  if (given && isWaiting) {
    return (
      <ToneBox tone="success" mark={<Check aria-hidden />} title={t('question.answeredEarly')}>
        {tellAnswers(questions, given)}
      </ToneBox>
    )
  }
  return questions.length ? (
    <Questions
      toolUseId={toolUseId}
      questions={questions}
      isWaiting={isWaiting}
      isOver={failure !== undefined || isWrittenInstead}
      onSubmit={(answers) => {
        // The button goes, and would take the focus with it.
        focusComposer()
        answerQuestions(toolUseId, collectAnswers(questions, answers))
      }}
    />
  ) : null
}

interface QuestionsProps {
  toolUseId: string
  questions: AskedQuestion[]
  /** They are whole, and the run goes on. */
  isWaiting: boolean
  /** The run has ended without an answer. */
  isOver: boolean
  onSubmit(answers: PickedAnswer[]): void
}

const NOT_BEGUN = { answers: [], position: 0 }

function Questions({ toolUseId, questions, isWaiting, isOver, onSubmit }: QuestionsProps) {
  const { t } = useTranslation('chat')
  // Whoever is asked may have to look it up first, in another conversation.
  const { answers, position } = useQuestionStore(({ begun }) => begun[toolUseId]) ?? NOT_BEGUN
  const [hasMoved, setMoved] = useState(false)
  const question = questions[position]
  const asked = isWaiting ? questions[0]?.question : undefined
  useEffect(() => {
    if (asked) announce(asked)
  }, [asked])
  if (!question) return null

  const answerOf = (index: number) => answers[index] ?? NO_ANSWER
  const isLast = position === questions.length - 1
  const move = (to: number) => {
    setMoved(true)
    noteBegunAnswers(toolUseId, { answers, position: to })
  }
  return (
    <section className="question">
      <span className="ui-mark ui-mark-beside">
        <StatusDot status={isWaiting ? 'pending_approval' : 'unknown'} />
      </span>
      <QuestionBlock
        key={position}
        aside={
          <>
            {questions.length > 1 && (
              <span className="facts">
                {position + 1}/{questions.length}
              </span>
            )}
            {isWaiting && (
              <>
                <i className="ui-live" />
                {t('question.waiting')}
              </>
            )}
            {/* It is drawn as faintly as the rest, and can still be read. */}
            {isOver && <span className="text-ink">{t('question.unanswered')}</span>}
          </>
        }
        question={question}
        answer={answerOf(position)}
        onAnswer={(answer) => {
          const given = questions.map((_, index) => (index === position ? answer : answerOf(index)))
          noteBegunAnswers(toolUseId, { answers: given, position })
        }}
        disabled={!isWaiting}
        takesFocus={hasMoved}
      />
      {isWaiting && (
        <footer>
          {position > 0 && (
            <Button icon={<ChevronLeft aria-hidden />} onClick={() => move(position - 1)}>
              {t('question.previous')}
            </Button>
          )}
          {isLast ? (
            <Button
              variant="primary"
              className="ml-auto"
              disabled={!questions.every((each, index) => isAnswered(each, answerOf(index)))}
              onClick={() => onSubmit(answers)}
            >
              {t('question.submit')} <ChevronRight aria-hidden className="inline" />
            </Button>
          ) : (
            <Button
              variant="primary"
              className="ml-auto"
              disabled={!isAnswered(question, answerOf(position))}
              onClick={() => move(position + 1)}
            >
              {t('question.next')} <ChevronRight aria-hidden className="inline" />
            </Button>
          )}
        </footer>
      )}
    </section>
  )
}
