/** Lets the model ask its user in the middle of a run. The call waits until a card in the chat has the answers. */
import { unlessAborted } from '#shared/unless-aborted.ts'
import { type Answers, awaitAnswers, useQuestionStore } from '../../stores/question-store.ts'
import { getPendingSessionMessages, subscribePendingSessionMessages } from '../agent/pending-messages.ts'
import type { ToolRegistry } from '../agent/tool-registry.ts'
import { type AskedQuestion, isQuestion, readQuestions } from './asked-questions.ts'
import { collectAnswers } from './picked-answers.ts'
import type { ToolContext, ToolHandler } from './tool-types.ts'

const MOST_QUESTIONS = 4

export function registerAskUserTools(registry: ToolRegistry): void {
  registry.register(askUserQuestionHandler)
}

const askUserQuestionHandler: ToolHandler = {
  isReadOnly: true,
  needsUser: 'to answer',
  forStrangers: 'never',
  definition: {
    name: 'AskUserQuestion',
    description: `Use this tool when you need to ask the user questions during execution. This allows you to:
1. Gather user preferences or requirements
2. Clarify ambiguous instructions
3. Get decisions on implementation choices as you work
4. Offer choices to the user about what direction to take

Usage notes:
- Users can always select "Other" to give their own text
- Set multiSelect to true to allow several answers to a question
- If you recommend an option, make it the first in the list and add "(Recommended)" at the end of its label

Plan mode note: In plan mode, use this tool to clarify requirements or choose between approaches BEFORE your plan is final. Do NOT use it to ask whether your plan is ready or whether to proceed: plan approval goes through ExitPlanMode.`,
    inputSchema: {
      type: 'object',
      properties: {
        questions: {
          type: 'array',
          description: 'Questions to ask the user (1-4 questions)',
          minItems: 1,
          maxItems: MOST_QUESTIONS,
          items: {
            type: 'object',
            properties: {
              question: {
                type: 'string',
                description: 'The question text to display to the user, without Markdown',
              },
              options: {
                type: 'array',
                description: 'Predefined options for the user to choose from (up to 4)',
                maxItems: 4,
                items: {
                  type: 'object',
                  properties: {
                    label: { type: 'string', description: 'Short label for the option' },
                    description: { type: 'string', description: 'Longer description explaining the option' },
                  },
                  required: ['label'],
                },
              },
              multiSelect: {
                type: 'boolean',
                description: 'Whether the user can select multiple options (default: false)',
              },
            },
            required: ['question'],
          },
        },
        metadata: {
          type: 'object',
          description: 'Optional metadata for tracking and analytics purposes. Not displayed to user.',
        },
      },
      required: ['questions'],
    },
  },

  async execute(input, context) {
    const { currentToolUseId, bot, signal } = context
    if (!currentToolUseId) throw new Error('Missing tool use ID')
    const questions = takeQuestions(input.questions)
    if (bot) return askInReply(questions)
    const { answers, isWritten } = await waitForAnswers(questions, context)
    if (signal.aborted) throw new Error('Aborted by user')
    const told = tellAnswers(questions, answers)
    if (!told && !isWritten) throw new Error('No answers provided')
    if (!told) return WRITTEN_INSTEAD
    return [`User answered:\n\n${told}`, ...(isWritten ? [REST_LEFT_OPEN] : [])].join('\n\n')
  },
}

/** The questions with their answers, for the model. Empty when nothing was answered. */
export function tellAnswers(questions: AskedQuestion[], answers: Answers): string {
  const parts = questions.flatMap(({ question }, index) => {
    const answer = answers[index]
    return answer === undefined ? [] : [`Q: ${question}\nA: ${[answer].flat().join(', ')}`]
  })
  return parts.join('\n\n')
}

function takeQuestions(input: unknown): AskedQuestion[] {
  if (!Array.isArray(input) || !input.length) throw new Error('At least one question is required')
  if (input.length > MOST_QUESTIONS) throw new Error(`Maximum ${MOST_QUESTIONS} questions allowed`)
  // Nobody could see an entry without a question, and the call would wait for ever.
  if (!input.every(isQuestion)) throw new Error('Each question must be an object with a "question" text')
  return readQuestions(input)
}

/** Told to the model in place of answers. */
export const WRITTEN_INSTEAD = 'The user has picked no answer but written a message, which follows.'
/** Told to the model after the answers that were picked before the user wrote a message. */
export const REST_LEFT_OPEN = 'The user has left the rest open and written a message, which follows.'

interface Given {
  answers: Answers
  /**
   * The user has written a message instead of finishing the card. `answers` holds only what was picked before, if anything.
   */
  isWritten?: boolean
}

/**
 * Only the run's own signal ends the wait: stopping one conversation must not take the question from another. Many users
 * answer in the message field. Their message waits for the run, so the run must not wait for a card.
 */
async function waitForAnswers(
  questions: AskedQuestion[],
  { currentToolUseId = '', sessionId = '', signal }: ToolContext,
): Promise<Given> {
  const { promise, resolve } = Promise.withResolvers<Given>()
  const look = () => {
    if (!getPendingSessionMessages(sessionId).some(({ source }) => !source)) return
    const { answers = [] } = useQuestionStore.getState().begun[currentToolUseId] ?? {}
    resolve({ answers: collectAnswers(questions, answers), isWritten: true })
  }
  const end = awaitAnswers(currentToolUseId, sessionId, (answers) => resolve({ answers }))
  const stopLooking = subscribePendingSessionMessages(look)
  look()
  try {
    return (await unlessAborted(promise, signal)) ?? { answers: {} }
  } finally {
    stopLooking()
    end()
  }
}

/** In the chat of a bot nobody sees a card, so the bot has to ask in its reply. */
function askInReply(questions: AskedQuestion[]): string {
  const lines = questions.map(({ question, options = [] }) => {
    const choices = options.map(({ label, description }) =>
      description ? `${label} (${description})` : label,
    )
    return `- ${question}${choices.length ? `  [${choices.join(', ')}]` : ''}`
  })
  return [
    'You are in a plugin session and cannot show interactive UI to the user. Instead, ask the user these questions directly in your reply message:',
    ...lines,
    'Wait for the user to respond before proceeding.',
  ].join('\n')
}
