import type { ProviderConfig } from '../../base/api/provider.ts'
import { tellWaiting } from '../../stores/waiting-store.ts'
import { nameService } from './explain-failure.ts'
import type { Run } from './runs.ts'

/** Most services answer sooner; a model on the user's own machine may first read for minutes. */
const TOLD_AFTER_MS = 3000

/** Answers the function to call once the answer has begun. */
export const waitForFirstWord = (run: Run, config: ProviderConfig): (() => void) =>
  tellWaiting(run, { text: 'firstWord', values: { service: nameService(config) } }, TOLD_AFTER_MS)
