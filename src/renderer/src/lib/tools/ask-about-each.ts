import type { ApprovalNeed } from '../../stores/agent/tool-calls.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'

/** For calls that set up what later runs without asking, such as a job: each of them needs a yes of its own. */
export const askAboutEach = (): ApprovalNeed => (useSettingsStore.getState().autoApprove ? true : 'each time')
