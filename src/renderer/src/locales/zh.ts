/*
 * Joins the Chinese texts under the same namespaces as the English ones, ready to be handed to the
 * translation library.
 */
import type { en } from './en.ts'
import { zhAgent } from './zh/agent.ts'
import { zhChat } from './zh/chat.ts'
import { zhCommon } from './zh/common.ts'
import { zhControls } from './zh/controls.ts'
import { zhDialogs } from './zh/dialogs.ts'
import { zhFailures } from './zh/failures.ts'
import { zhJobs } from './zh/jobs.ts'
import { zhLayout } from './zh/layout.ts'
import { zhNotices } from './zh/notices.ts'
import { zhSettings } from './zh/settings.ts'
import { zhSsh } from './zh/ssh.ts'
import { zhTavrin } from './zh/tavrin.ts'
import { zhUpdates } from './zh/updates.ts'

/**
 * The type makes the compiler refuse a namespace that is missing or unknown here. It compares
 * keys, not placeholders, which the test of the texts does.
 */
export const zh: typeof en = {
  common: zhCommon,
  layout: zhLayout,
  chat: zhChat,
  settings: zhSettings,
  tavrin: zhTavrin,
  agent: zhAgent,
  ssh: zhSsh,
  controls: zhControls,
  dialogs: zhDialogs,
  failures: zhFailures,
  notices: zhNotices,
  jobs: zhJobs,
  updates: zhUpdates,
}
