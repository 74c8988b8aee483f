/** With these an agent drafts a plan for its user to decide on, before it changes anything. */
import { useChatStore } from '../../stores/chat-store.ts'
import { usePlanStore } from '../../stores/plan-store.ts'
import { beginPlanning, isPlanModeOn, turnPlanModeOn } from '../agent/plans/plan-mode.ts'
import type { ToolRegistry } from '../agent/tool-registry.ts'
import { inferTitleFromContent, normalizeSummary } from './plan-input.ts'
import type { ToolContext, ToolHandler } from './tool-types.ts'

/**
 * The three tools share no state of their own: they meet in the session's plan in the plan store
 * and in its plan mode. The usual order is EnterPlanMode, SavePlan as often as needed, then
 * ExitPlanMode. The handlers are constants declared further down, so this may be called only once
 * the module has been evaluated.
 */
export function registerPlanTools(registry: ToolRegistry): void {
  for (const tool of [enterPlanMode, savePlan, exitPlanMode]) registry.register(tool)
}

/** Somebody in a bot's chat could neither see a plan nor approve it. */
const forPlans = { isReadOnly: true, needsUser: 'to answer', forStrangers: 'never' } as const

const enterPlanMode: ToolHandler = {
  ...forPlans,
  definition: {
    name: 'EnterPlanMode',
    description:
      'Enter Plan Mode to explore the codebase and create a detailed implementation plan before writing any code. Use this proactively when starting non-trivial tasks that require architectural decisions, multi-file changes, or when multiple valid approaches exist. In plan mode, only read/search and plan tools are allowed — no Edit/Shell commands.',
    inputSchema: {
      type: 'object',
      properties: {
        reason: {
          type: 'string',
          description:
            'Brief reason in English for entering plan mode. This becomes the plan title if no plan exists (e.g. "add-user-authentication")',
        },
      },
    },
  },
  async execute({ reason }, context) {
    const sessionId = sessionOf(context)
    const { getPlanBySession, createPlan } = usePlanStore.getState()
    const drafted = getPlanBySession(sessionId)
    // A draft or a rejected plan is still being worked on and is taken up again under its id. With
    // any other status, such as "approved", a new plan is created, so that a plan already decided
    // on is not overwritten by the next one.
    const isResumed = drafted?.status === 'drafting' || drafted?.status === 'rejected'
    // An empty or absent reason gives the fallback title. Either title is provisional, since
    // SavePlan replaces it.
    const plan = isResumed ? drafted : createPlan(sessionId, toText(reason) || 'Implementation planning')
    beginPlanning(context)
    // Skipped only when a plan is resumed while the mode is already on. A resumed plan whose mode
    // was turned off in the meantime gets it back.
    if (!isResumed || !isPlanModeOn(sessionId)) turnPlanModeOn(sessionId)
    return JSON.stringify(
      isResumed
        ? {
            status: 'resumed',
            plan_id: plan.id,
            message: 'Resumed existing plan draft. Draft the plan in chat, then call SavePlan.',
          }
        : {
            status: 'entered',
            plan_id: plan.id,
            message:
              'Plan mode activated. Draft the plan in chat, then call SavePlan. Call ExitPlanMode when complete.',
          },
    )
  },
}

const savePlan: ToolHandler = {
  ...forPlans,
  answersUser: true,
  definition: {
    name: 'SavePlan',
    description:
      'Save the current plan content and summary for the Plan panel. Use this after writing the plan in chat. Provide a concise summary (3-6 bullets).',
    inputSchema: {
      type: 'object',
      properties: {
        title: {
          type: 'string',
          description: 'Optional plan title. If omitted, the title is inferred from the plan content.',
        },
        content: { type: 'string', description: 'Full plan content as written in the chat response.' },
        summary: {
          anyOf: [{ type: 'array', items: { type: 'string' } }, { type: 'string' }],
          description: 'Concise summary bullets (3-6). Array of strings or a newline-delimited string.',
        },
      },
      required: ['content'],
    },
  },
  async execute(input, context) {
    const sessionId = sessionOf(context)
    const content = toText(input.content)
    // Checked before the store is touched, so a blank plan leaves the earlier draft as it was.
    if (!content.trim()) throw new Error('Plan content is empty.')
    const summary = normalizeSummary(input.summary)
    // A title of null or "" counts as omitted. For content that begins with "## Plan: Add login"
    // the title is then "Add login".
    const title = toText(input.title) || inferTitleFromContent(content)
    // `specJson` is set even when it is undefined, so that saving without a summary clears the one
    // from an earlier save. The status returns to "drafting", which makes a rejected plan ready
    // for ExitPlanMode again once it is rewritten.
    const saved = {
      content,
      specJson: summary.length ? JSON.stringify({ summary, version: 1 }) : undefined,
      status: 'drafting' as const,
    }
    const { getPlanBySession, createPlan, updatePlan } = usePlanStore.getState()
    const known = getPlanBySession(sessionId)
    if (known) updatePlan(known.id, { title, ...saved })
    // A known plan keeps its id through every save. One is created here only if the session has
    // none, as when SavePlan is called without EnterPlanMode.
    const { id } = known ?? createPlan(sessionId, title, saved)
    return JSON.stringify({ status: 'saved', plan_id: id, title, summary_count: summary.length })
  },
}

const exitPlanMode: ToolHandler = {
  ...forPlans,
  answersUser: true,
  definition: {
    name: 'ExitPlanMode',
    description:
      'Finish the plan: it is final and ready for the user\'s review. The user then clicks "Implement" in the Plan panel or replies. SavePlan must have been called before. After calling this you MUST STOP and wait for the user to review the plan — do NOT continue with any further actions.',
    inputSchema: { type: 'object', properties: {} },
  },
  // Changes neither the plan nor the mode: it only checks that there is something to decide on and
  // tells the model to stop. The plan therefore stays a draft, and a later SavePlan can still
  // revise it after the user replies.
  async execute(_input, context) {
    const sessionId = sessionOf(context)
    // Comes before the check of the plan, so that a call outside plan mode gets a plain status and
    // not an error asking for SavePlan.
    if (!isPlanModeOn(sessionId)) {
      return JSON.stringify({ status: 'not_in_plan_mode', message: 'You are not currently in plan mode.' })
    }
    const plan = usePlanStore.getState().getPlanBySession(sessionId)
    // Without a new plan, the user would have nothing to decide on.
    if (plan?.status !== 'drafting' || !plan.content) {
      throw new Error('No new plan has been saved. Call SavePlan with the full plan first.')
    }
    return JSON.stringify({
      status: 'waiting_for_review',
      message:
        'The plan is with the user. STOP HERE — wait for the user to review and approve the plan in the panel. Plan mode stays on until then.',
    })
  },
}

/**
 * The session named by the context goes first, since a conversation may work behind the one on
 * screen. The active session stands in only when the context names none; an empty id is not
 * replaced and fails.
 */
function sessionOf({ sessionId }: ToolContext): string {
  const id = sessionId ?? useChatStore.getState().activeSessionId
  if (!id) throw new Error('No active session.')
  return id
}

/**
 * Without this, `String(undefined)` would give the text "undefined", which is truthy and would
 * defeat the `||` fallbacks for titles and pass the check for empty content.
 */
const toText = (value: unknown) => (value === undefined || value === null ? '' : String(value))
