/**
 * What begins with the page, in this order: first what others build on, then what is read from the host, then
 * what listens. None waits for another, and the views stand already, so that a step can tell the user something.
 */

import { registerAllProviders } from '../base/api/registry.ts'
import { keepDrafts } from '../components/chat/composer/drafts.ts'
import { refuseStrayFiles } from '../components/chat/composer/refuse-stray-files.ts'
import { askBeforeExit } from '../components/layout/ask-before-exit.ts'
import { askBeforeReload } from '../components/layout/ask-before-reload.ts'
import { nameTrayMenu } from '../components/layout/name-tray-menu.ts'
import { noteFonts } from '../components/layout/note-fonts.ts'
import { tellWork } from '../components/layout/tell-work.ts'
import { keepWindowTitle } from '../components/layout/window-title.ts'
import { warmUpMarkdown } from '../components/markdown/warm-up.ts'
import { callUser } from '../components/notices/call-user.ts'
import { addSessionNotices, showHostNotices } from '../components/notices/host-notices.ts'
import { keepNotices } from '../components/notices/keep-notices.ts'
import {
  tellDamagedFiles,
  tellSecretsInMemory,
  tellSecretsRefused,
  tellUnsaved,
} from '../components/notices/storage-notices.ts'
import { tellUnhandledFailures } from '../components/notices/unhandled-failures.ts'
import { keepUnsaved } from '../components/preview/keep-unsaved.ts'
import { listenForShortcuts } from '../components/shortcuts/listen-for-shortcuts.ts'
import { followUpdates } from '../components/updates/follow-updates.ts'
import { keepAutoApprove } from '../lib/agent/auto-approve.ts'
import { followHostChanges } from '../lib/agent/host-changes.ts'
import { followSystems } from '../lib/agent/prompt/agent-system.ts'
import { watchGlobalMemory } from '../lib/agent/prompt/memory-reminder.ts'
import { endRunsWithSessions } from '../lib/agent/run-control.ts'
import { handOverRunSteps } from '../lib/agent/run-steps.ts'
import { showSubAgents } from '../lib/agent/sub-agents/events.ts'
import { listenForReports } from '../lib/agent/teams/lead-trigger.ts'
import { showTeams } from '../lib/agent/teams/show-teams.ts'
import { tellInterruptedTeams } from '../lib/agent/teams/stop-team.ts'
import { answerBotChats } from '../lib/bots/answer-bot-chats.ts'
import { carryOutJobs } from '../lib/jobs/carry-out-jobs.ts'
import { registerAllTools } from '../lib/tools/families.ts'
import { offerMcpTools } from '../lib/tools/mcp-tools.ts'
import { showOnReturn } from '../lib/tools/show-in.ts'
import { useAgentStore } from '../stores/agent-store.ts'
import { useAuthStore } from '../stores/auth-store.ts'
import { usePlanStore } from '../stores/plan-store.ts'
import { followQuota } from '../stores/quota-store.ts'
import { followSkills } from '../stores/skills-store.ts'
import { followServers } from '../stores/ssh-store.ts'
import { loadOtherSessions } from './first-screen.ts'
import { preloadViews } from './preload-views.ts'
import { runSteps } from './run-steps.ts'

/** Starts something, and may answer the function that undoes it. */
type StartStep = (() => void) | (() => () => void)

/**
 * The run steps are handed over first, before any step that listens or carries out jobs. Steps
 * wrapped in `() => void …` drop their promise, so they give no undoing and the next step starts
 * at once. Where one thing must follow another, it is chained within a single step: the notice
 * about interrupted teams comes only after `loadOtherSessions` has finished, which itself waits
 * for the first sessions and, with a long list, for an idle moment.
 */
const startSteps: StartStep[] = [
  () => handOverRunSteps(runSteps),
  preloadViews,
  registerAllProviders,
  () => {
    // Not waited for, so the steps below may run before the tools are registered. A failure ends
    // in the log and holds up no other step.
    registerAllTools().catch((error) => console.error('[App] Failed to register tools:', error))
  },
  () => void loadOtherSessions().then(tellInterruptedTeams),
  showSubAgents,
  showTeams,
  listenForReports,
  followSystems,
  endRunsWithSessions,
  followHostChanges,
  answerBotChats,
  carryOutJobs,
  () => void useAuthStore.getState().checkAuth(),
  () => void useAgentStore.getState().initBackgroundProcessTracking(),
  keepDrafts,
  keepUnsaved,
  refuseStrayFiles,
  () => void usePlanStore.getState().loadPlansFromDb(),
  watchGlobalMemory,
  keepAutoApprove,
  followQuota,
  followServers,
  followSkills,
  showOnReturn,
  offerMcpTools,
  tellDamagedFiles,
  keepNotices,
  followUpdates,
  askBeforeExit,
  askBeforeReload,
  tellWork,
  addSessionNotices,
  showHostNotices,
  tellSecretsInMemory,
  tellSecretsRefused,
  tellUnsaved,
  tellUnhandledFailures,
  listenForShortcuts,
  keepWindowTitle,
  callUser,
  nameTrayMenu,
  warmUpMarkdown,
  noteFonts,
]

/**
 * Runs every step once and answers a single function that takes them back. The caller has to keep
 * it, as nothing else here holds the undoings.
 */
export function startFeatures(): () => void {
  // The steps are called one after the other, and each result keeps its place, `undefined`
  // included. A step has to deal with its own failures: one that throws right here would keep
  // those after it from starting.
  const undoings = startSteps.map((start) => start())
  // Goes backwards, so that what was started last ends first and nothing loses what it builds on
  // while it is still active.
  return () => {
    // A step typed as `() => void` may still return something, such as a promise, so only a
    // function is called. `preloadViews`, for example, answers one that stops its fetching before
    // the next view, while a step that gave `undefined` is passed over and its work runs on.
    for (const undo of undoings.reverse()) if (typeof undo === 'function') undo()
  }
}
