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

/** Questions of the agent: one after the other until they are answered, then the answers. */
export function AskUserQuestionCard({ toolUseId = '', input, output, status, failure }: ToolCallView) {
  const { t } = useTranslation('chat')
  const answers = useQuestionStore((state) => state.answers[toolUseId])
  // The card keeps the answers, since the call takes them out of the store a moment before its result is there: meanwhile
  // the question must not come back.
  const [given, setGiven] = useState(answers)
  if (answers && answers !== given) setGiven(answers)
  // Only a failure of the tool itself takes the place of the question. One that was stopped can still be read.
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
        {/* Leaves out "User answered:", which the title says already. */}
        {told
          .replace(/^User answered:\s*/, '')
          .replace(REST_LEFT_OPEN, '')
          .trimEnd()}
      </ToneBox>
    )
  }
  const questions = readQuestions(input.questions)
  // Calls before this one may still run. The user can answer already, and the answers wait for the call's turn.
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
        // The button disappears, and would take the focus with it.
        focusComposer()
        answerQuestions(toolUseId, collectAnswers(questions, answers))
      }}
    />
  ) : null
}

interface QuestionsProps {
  toolUseId: string
  questions: AskedQuestion[]
  /** The user can answer: the questions have arrived completely, and the run goes on. */
  isWaiting: boolean
  /** The run has ended without an answer. */
  isOver: boolean
  onSubmit(answers: PickedAnswer[]): void
}

const NOT_BEGUN = { answers: [], position: 0 }

function Questions({ toolUseId, questions, isWaiting, isOver, onSubmit }: QuestionsProps) {
  const { t } = useTranslation('chat')
  // Answers that are not sent yet are kept in a store, since the user may have to look something up in another conversation
  // first.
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
            {/* A question that is over is drawn faintly. Darker ink keeps this note readable. */}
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
