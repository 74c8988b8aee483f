import type { ProviderConfig } from '../../base/api/provider.ts'
import { tellWaiting } from '../../stores/waiting-store.ts'
import { nameService } from './explain-failure.ts'
import type { Run } from './runs.ts'

/**
 * After this time, the user is told that the service has not begun its answer yet. Most begin sooner; a model on the user's
 * own machine may first read for minutes.
 */
const TOLD_AFTER_MS = 3000

/** Tells the user when the service takes long to begin its answer. Answers the function to call once it has begun. */
export const waitForFirstWord = (run: Run, config: ProviderConfig): (() => void) =>
  tellWaiting(run, { text: 'firstWord', values: { service: nameService(config) } }, TOLD_AFTER_MS)
