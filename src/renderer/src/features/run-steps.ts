import { noteCompletion } from '../lib/agent/plans/note-completion.ts'
import { planFirst } from '../lib/agent/plans/plan-mode.ts'
import type { RunStep } from '../lib/agent/run-steps.ts'
import { countSubAgentUsage } from '../lib/agent/sub-agents/run-step.ts'
import { leadTeam } from '../lib/agent/teams/run-step.ts'
import { answerBotChat } from '../lib/bots/run-step.ts'
import { reachServer } from '../lib/ssh/reach-server.ts'
import { learnSkills } from '../lib/tools/skill-tool.ts'

/** What features add to the runs of the agents, in the order in which they take their turn. */
export const runSteps: RunStep[] = [
  reachServer,
  learnSkills,
  countSubAgentUsage,
  leadTeam,
  planFirst,
  noteCompletion,
  answerBotChat,
]
