import { STOP_STAGES, type Stop, type StopStage } from './host.ts'

/** Farewells to servers that do not answer must not hold up the end. */
const LONGEST_FAREWELL_MS = 3000

/** Collects what has to be released at the end, and releases it stage by stage. */
export function createStopping() {
  const stops = new Map<StopStage, Stop[]>(STOP_STAGES.map((stage) => [stage, []]))

  return {
    whenStopping: (stage: StopStage, stop: Stop) => void stops.get(stage)?.push(stop),

    async stopServices(): Promise<void> {
      const farewells = [...stops].flatMap(([stage, inStage]) =>
        inStage.map(async (stop) => {
          try {
            await stop()
          } catch (error) {
            console.error(`[Main] Not everything stopped among the ${stage}:`, error)
          }
        }),
      )
      const patience = new Promise((resolve) => setTimeout(resolve, LONGEST_FAREWELL_MS).unref())
      await Promise.race([Promise.all(farewells), patience])
    },
  }
}
