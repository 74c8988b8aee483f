import { STOP_STAGES, type StopStage, type Task } from './host.ts'

/** Farewells to servers that do not answer must not hold up the end. */
const LONGEST_FAREWELL_MS = 2000
/** What is still on its way to the disk is worth more patience, even on a machine that is busy with its own end. */
const LONGEST_WRITE_MS = 5000

/** Collects what has to be released at the end, and releases it stage by stage. */
export function createStopping(longestFarewell = LONGEST_FAREWELL_MS) {
  const waiting = new Map<StopStage, Task[]>(STOP_STAGES.map((stage) => [stage, []]))

  const release = async (stage: StopStage, stop: Task) => {
    try {
      await stop()
    } catch (error) {
      console.error(`[Main] Not everything stopped among the ${stage}:`, error)
    }
  }

  return {
    whenStopping(stage: StopStage, stop: Task): void {
      const stops = waiting.get(stage)
      if (stops) stops.push(stop)
      // A service that is first asked for while the application quits may come after its stage, and is then released at
      // once.
      else void release(stage, stop)
    },

    async stopServices(): Promise<void> {
      for (const stage of STOP_STAGES) {
        const stops = waiting.get(stage) ?? []
        waiting.delete(stage)
        const { promise: timeIsUp, resolve } = Promise.withResolvers<void>()
        const timer = setTimeout(resolve, stage === 'database' ? LONGEST_WRITE_MS : longestFarewell)
        await Promise.race([Promise.all(stops.map((stop) => release(stage, stop))), timeIsUp])
        clearTimeout(timer)
      }
    },
  }
}
