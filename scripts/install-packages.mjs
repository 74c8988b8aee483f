/** Installs the locked packages and tells how far that is, of which npm itself says nothing for a minute or two. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { startOf } from './start-of.mjs'

/** Answers npm's exit code. */
export async function installPackages(root, lock) {
  const packages = listPackages(lock).map((path) => join(root, path, 'package.json'))
  // "npm ci" would first remove all packages, even from under an application that is running.
  const command = existsSync(join(root, 'node_modules')) ? 'install' : 'ci'
  // Scripts are allowed for the package of Node, whose script fetches the right Node for this system. No other package has
  // one.
  const args = [command, '--ignore-scripts=false', '--no-save', '--no-fund', '--no-audit', '--loglevel=error']
  const isTerminal = process.stdout.isTTY
  console.log('Installing packages. The first time this takes a minute or two.')

  const { program, words, shell } = startOf('npm', [...args, '--no-progress'])
  const npm = spawn(program, words, { cwd: root, stdio: 'inherit', shell })
  let told = 0
  const timer = setInterval(() => {
    const percent = Math.floor((100 * packages.filter(existsSync).length) / packages.length)
    // A log gets a line for each tenth.
    if (percent < told + (isTerminal ? 1 : 10)) return
    told = percent
    process.stdout.write(isTerminal ? `\r${percent} %` : `${percent} %\n`)
  }, 500)
  const [status] = await once(npm, 'exit')
  clearInterval(timer)
  if (isTerminal) process.stdout.write('\r')
  return status ?? 1
}

/** The packages that this system gets. Others have programs for another system. */
function listPackages(lock) {
  const fits = (list, value) => !list || list.includes(value)
  return Object.entries(JSON.parse(lock).packages).flatMap(([path, { os, cpu }]) =>
    path && fits(os, process.platform) && fits(cpu, process.arch) ? [path] : [],
  )
}
