/** A thread for `odd-folder.ts` that changes its files all the time, also between two steps of a program that reads them. */
import { appendFileSync, renameSync, rmSync, symlinkSync, truncateSync } from 'node:fs'
import { join } from 'node:path'
import { workerData } from 'node:worker_threads'

const BETWEEN_MS = 0.2
const GROWTH = 'y'.repeat(100_000)
const MOST_GROWN = 500

const at = (name: string) => join(workerData, name)
const still = new Int32Array(new SharedArrayBuffer(4))
const wait = () => Atomics.wait(still, 0, 0, BETWEEN_MS)

/** Renames `from` to `to`. If another program has made `to` anew meanwhile, that is deleted first. */
function move(from: string, to: string): void {
  try {
    renameSync(at(from), at(to))
  } catch {
    rmSync(at(to), { recursive: true, force: true })
    move(from, to)
  }
}

symlinkSync(at('outside'), at('link'))
for (let turn = 0; ; turn++) {
  move('work/skill/changing', 'own')
  move('link', 'work/skill/changing')
  wait()
  move('work/skill/changing', 'link')
  move('own', 'work/skill/changing')
  wait()
  if (turn % 20) continue
  if (turn % (20 * MOST_GROWN)) appendFileSync(at('work/grows.txt'), GROWTH)
  else truncateSync(at('work/grows.txt'))
}
