/** Installs the site's own packages. Node, the browser and the tools of the tests come with the application. */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { installPackages } from '../../scripts/install-packages.mjs'
import { takeTurn } from '../../scripts/take-turn.mjs'

const site = fileURLToPath(new URL('..', import.meta.url))
const installed = join(site, 'node_modules/.installed')
const lock = readFileSync(join(site, 'package-lock.json'), 'utf8')

if (read(installed) !== lock) {
  const endTurn = await takeTurn(site)
  // Checks again after the wait: another set-up may have installed the packages meanwhile.
  if (read(installed) !== lock) {
    const status = await installPackages(site, lock)
    if (status !== 0) process.exit(status)
    writeFileSync(installed, lock)
  }
  endTurn()
}

function read(file) {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}
