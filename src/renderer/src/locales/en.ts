/*
 * Gathers the English texts of every area into one object. Its top-level names are what callers
 * pass as `ns`: answerFailure looks for `bots.…` in `chat`, connectionFailure for `reason.…` in
 * `ssh`. The object also serves as a list of known codes, since isConnectionFailure accepts a code
 * only if it is a key of `en.ssh.reason`.
 */
import { enAgent } from './en/agent.ts'
import { enChat } from './en/chat.ts'
import { enCommon } from './en/common.ts'
import { enControls } from './en/controls.ts'
import { enDialogs } from './en/dialogs.ts'
import { enFailures } from './en/failures.ts'
import { enJobs } from './en/jobs.ts'
import { enLayout } from './en/layout.ts'
import { enNotices } from './en/notices.ts'
import { enSettings } from './en/settings.ts'
import { enSsh } from './en/ssh.ts'
import { enTavrin } from './en/tavrin.ts'
import { enUpdates } from './en/updates.ts'

/**
 * A name changed here must change in each `ns` that names it as a string, such as `{ ns: 'ssh' }`.
 */
export const en = {
  common: enCommon,
  layout: enLayout,
  chat: enChat,
  settings: enSettings,
  tavrin: enTavrin,
  agent: enAgent,
  ssh: enSsh,
  controls: enControls,
  dialogs: enDialogs,
  failures: enFailures,
  notices: enNotices,
  jobs: enJobs,
  updates: enUpdates,
}
