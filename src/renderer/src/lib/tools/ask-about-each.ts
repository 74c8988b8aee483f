import type { ApprovalNeed } from '../../stores/agent/tool-calls.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'

/** For what later runs unasked: after a yes to one such call, the next could do what the user would refuse here and now. */
export const askAboutEach = (): ApprovalNeed => (useSettingsStore.getState().autoApprove ? true : 'each time')
