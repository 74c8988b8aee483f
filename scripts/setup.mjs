/**
 * Runs before every npm command, on whatever Node the machine has: installs the locked packages, which
 * bring the Node that everything else runs on, and hands the rest to prepare.ts. When nothing has changed
 * it only compares a few times and ends.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('..', import.meta.url))
const purpose = process.argv[2] ?? 'start'
// What was set up last: `installed` holds the lock file as it was then, `prepared` also the text of prepare.ts.
const installed = join(root, 'node_modules/.installed')
const prepared = join(root, `node_modules/.prepared-${purpose}`)
const page = join(root, 'build/page/index.html')

if (Number.parseInt(process.versions.node, 10) < 20) {
  console.error(
    `Zenthari needs Node.js 20 or later, and this is ${process.versions.node}. Get it from https://nodejs.org`,
  )
  process.exit(1)
}

// The tool that builds the window takes "#" and "?" for parts of an address.
const unfit = root.match(/[#?]/)
if (unfit) {
  console.error(
    `Zenthari cannot be built in a folder with "${unfit}" in its path. Move it to another one: ${root}`,
  )
  process.exit(1)
}

const lock = read(join(root, 'package-lock.json'))
const wanted = lock + read(join(root, 'scripts/prepare.ts'))
const needsPage = ['start', 'test', 'build-win'].includes(purpose)
const isInstalled = () => read(installed) === lock
const isPrepared = () => read(prepared) === wanted && !(needsPage && isPageStale())

if (!isInstalled() || !isPrepared()) {
  const { takeTurn } = await import('./take-turn.mjs')
  const endTurn = await takeTurn(root)
  // Checks again after the wait: another set-up may have done all of this meanwhile.
  if (!isInstalled()) {
    const { installPackages } = await import('./install-packages.mjs')
    endUnlessDone(await installPackages(root, lock))
    writeFileSync(installed, lock)
  }
  if (!isPrepared()) {
    const node = join(root, 'node_modules/node/bin/node')
    const { status, error } = spawnSync(node, ['scripts/prepare.ts', purpose], {
      cwd: root,
      stdio: 'inherit',
    })
    if (error) console.error(error.message)
    endUnlessDone(status)
    writeFileSync(prepared, wanted)
  }
  endTurn()
}

function read(file) {
  return existsSync(file) ? readFileSync(file, 'utf8') : ''
}

function isPageStale() {
  if (!existsSync(page)) return true
  const built = statSync(page).mtimeMs
  const sources = [
    'src/renderer',
    'src/shared',
    'resources/skills-shared',
    'vite.config.ts',
    'package-lock.json',
  ]
  return sources.some((source) => changedSince(join(root, source), built))
}

/**
 * Compares the times of folders too, since they change when a file is removed. Paths are not put together by `join`: for a
 * thousand files that takes longer than asking for their times.
 */
function changedSince(path, time) {
  const found = statSync(path)
  if (found.mtimeMs > time) return true
  return found.isDirectory() && readdirSync(path).some((name) => changedSince(`${path}/${name}`, time))
}

function endUnlessDone(status) {
  if (status !== 0) process.exit(status ?? 1)
}
