/**
 * Publishes a version: raises its number, builds the set-up, uploads it and records it in git. Until the moment at which
 * users can see it, whatever fails or is interrupted leaves everything as it was.
 */
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { setupName, UPDATE_SERVER } from '../src/shared/update-server.ts'
import { nextVersion } from './next-version.ts'
import { startOf } from './start-of.mjs'

const NOT_CONFIGURED = '你的服务器IP'
const {
  SERVER_USER = 'Administrator',
  SERVER_HOST = UPDATE_SERVER ? new URL(UPDATE_SERVER).hostname : NOT_CONFIGURED,
  /** The folder that the server publishes as "/updates/". */
  SERVER_PATH = 'C:\\apps\\skills-market-server\\updates',
} = process.env

const root = fileURLToPath(new URL('..', import.meta.url))
const manifests = ['package.json', 'package-lock.json'].map((name) => {
  const path = join(root, name)
  return { path, text: readFileSync(path, 'utf8') }
})
const current: string = JSON.parse(manifests[0]?.text ?? '').version

/** Set once users, or git, may have the new version: from then on its number is taken. */
let isPublished = false
let stopRunning: ((signal: NodeJS.Signals) => void) | undefined
let interruption: NodeJS.Signals | undefined

for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.on(signal, () => {
    interruption = signal
    stopRunning?.(signal)
  })
}

const version = nextVersion(current, process.argv[2])
if (!version) {
  console.error('Usage: npm run release -- [patch|minor|major|x.x.x]')
  console.error(`x.x.x is a version after ${current}.`)
  process.exit(1)
}
const tag = `v${version}`
const record = [
  ['git', 'commit', '-m', `chore: release ${tag}`, '--', 'package.json', 'package-lock.json'],
  ['git', 'tag', tag],
  ['git', 'push', '--atomic', 'origin', 'HEAD', `refs/tags/${tag}`],
]

try {
  await checkFirst()
  writeVersion(version)
  console.log(`${current} → ${version}`)
  console.log('Building...')
  await run('npm', 'run', 'build:win')
  const files = [setupName(version), 'latest.yml'].map((name) => join(root, 'dist', name))
  for (const file of files) if (!existsSync(file)) throw new Error(`${file} not found after build`)
  await upload(files)
  console.log('Creating git tag...')
  while (record[0]) {
    await run(...record[0])
    record.shift()
    isPublished = true
  }
  console.log(`Tagged and pushed ${tag}\nRelease ${tag} done!`)
  process.exit()
} catch (error) {
  console.error(error instanceof Error ? error.message : error)
  if (isPublished) {
    const left = record.map((command) => `  ${inWords(command)}`).join('\n')
    console.error(`${tag} may be known already, so it stays. What is left to do:\n${left}`)
  } else
    for (const { path, text } of manifests) if (readFileSync(path, 'utf8') !== text) writeFileSync(path, text)
  process.exit(1)
}

/** Checks all that would otherwise come to light when users have the new version already. */
async function checkFirst(): Promise<void> {
  // Git can be set up to keep quiet about new files; the set-up would have them all the same.
  const changes = ask('status', '--porcelain', '--untracked-files')
  if (changes)
    throw new Error(`Commit or remove these changes first; the release would have them too:\n${changes}`)
  if (ask('tag', '--list', tag)) throw new Error(`${tag} was released already.`)
  if (ask('ls-remote', '--tags', 'origin', `refs/tags/${tag}`))
    throw new Error(`${tag} was released already.`)
  // Git refuses the commit when it knows no name for its author.
  ask('var', 'GIT_COMMITTER_IDENT')
  // The trial push also fails when others have pushed meanwhile.
  ask('push', '--dry-run', 'origin', 'HEAD')
}

function ask(...args: string[]): string {
  const { status, stdout, stderr, error } = spawnSync('git', args, { cwd: root, encoding: 'utf8' })
  if (status !== 0) throw new Error(`git ${args[0]} has failed: ${error?.message ?? stderr.trim()}`)
  return stdout.trim()
}

function writeVersion(next: string): void {
  for (const { path, text } of manifests) {
    const content = JSON.parse(text)
    content.version = next
    // The lock file has the version a second time.
    if (content.packages?.['']) content.packages[''].version = next
    writeFileSync(path, `${JSON.stringify(content, null, 2)}\n`)
  }
}

/** Uploads the description after the set-up, so that whoever reads it finds the set-up. */
async function upload([setup = '', description = '']: string[]): Promise<void> {
  if (SERVER_HOST === NOT_CONFIGURED) {
    console.log('Server not configured yet, skipping upload.')
    console.log('Set UPDATE_SERVER in src/shared/update-server.ts, or SERVER_HOST and SERVER_PATH.')
    console.log(`Files to upload manually:\n- ${setup}\n- ${description}`)
    return
  }
  console.log('Uploading to server...')
  const target = `${SERVER_USER}@${SERVER_HOST}:${SERVER_PATH}/`
  await run('scp', setup, target)
  isPublished = true
  record.unshift(['scp', description, target])
  await run('scp', description, target)
  record.shift()
  console.log('Upload done')
}

async function run(...[command = '', ...args]: string[]): Promise<void> {
  console.log(`\n$ ${inWords([command, ...args])}`)
  if (interruption) throw new Error('Interrupted.')
  const code = await new Promise((resolve, reject) => {
    const { program, words, shell } = startOf(command, args)
    // npm does not pass a signal on to what it runs. scp stays with the terminal, in which it may ask for a password.
    const isGroup = command === 'npm' && !shell
    const child = spawn(program, words, { cwd: root, stdio: 'inherit', shell, detached: isGroup })
    stopRunning = (signal) => (isGroup && child.pid ? process.kill(-child.pid, signal) : child.kill(signal))
    child.once('error', reject).once('exit', (code) => {
      stopRunning = undefined
      resolve(code)
    })
  })
  if (interruption) throw new Error('Interrupted.')
  if (code !== 0) throw new Error(`${command} has failed.`)
}

function inWords(command: string[]): string {
  return command.map((word) => (/[\s\\]/.test(word) ? `"${word}"` : word)).join(' ')
}
