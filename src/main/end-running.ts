/**
 * Run by the set-up before it replaces or removes the application: ends the one that runs, as its "Exit" does. With
 * `--look` it only tells. The exit code is 0 when none runs (any more), else 3.
 */
import { getDataDir } from './data-directory.ts'
import { endInstance, isRunning } from './desktop/single-instance.ts'

/** Longer than all stages of the application's end together. */
const LONGEST_END_MS = 30_000

const isGone = process.argv.includes('--look')
  ? !isRunning(getDataDir())
  : await endInstance(getDataDir(), LONGEST_END_MS)
process.exit(isGone ? 0 : 3)
