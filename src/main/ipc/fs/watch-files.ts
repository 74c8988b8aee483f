import { startWatch } from './start-watch.ts'

/** A burst of changes gives one report, this long after the last of them. */
const QUIET_MS = 300
/** Changes that do not end, as in the folder of a log, give one report this long after the first of them. */
const LONGEST_MS = 2000

/** There is one watch for each path text, and the first `unwatchFile` ends it for all who have asked for it. */
export function createFileWatches(report: (path: string) => void) {
  const watches = new Map<string, { close(): void }>()

  const watchFile = (path: string) => {
    if (watches.has(path)) return
    let timer: NodeJS.Timeout | undefined
    let first: number | undefined
    const watcher = startWatch(path, {
      changed() {
        first ??= Date.now()
        clearTimeout(timer)
        timer = setTimeout(reportChange, Math.min(QUIET_MS, first + LONGEST_MS - Date.now()), path)
      },
      // The failed watch is removed, so that the next `watchFile` for this path begins a new one.
      failed(error) {
        console.error(`[Files] ${path} is no longer watched:`, error)
        unwatchFile(path)
      },
    })
    watches.set(path, {
      close() {
        clearTimeout(timer)
        watcher.close()
      },
    })
  }

  const unwatchFile = (path: string) => {
    watches.get(path)?.close()
    watches.delete(path)
  }

  const reportChange = (path: string) => {
    // Most programs, this one included, save by putting a new file in the old one's place. A watcher stays with
    // the old one, so each report is followed by a fresh one.
    unwatchFile(path)
    try {
      watchFile(path)
    } catch (error) {
      console.log(`[Files] ${path} is gone and no longer watched:`, String(error))
    }
    report(path)
  }

  const unwatchAll = () => {
    for (const path of watches.keys()) unwatchFile(path)
  }

  return { watchFile, unwatchFile, unwatchAll }
}
