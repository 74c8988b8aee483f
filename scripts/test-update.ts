/**
 * Lets a developer try the whole road of an update without publishing anything: serves the set-up that was built last as
 * if it were a newer version, and starts the application so that it looks there. `dist` is only read.
 */
import { spawn } from 'node:child_process'
import { createReadStream, existsSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { extname, join, sep } from 'node:path'
import { fileURLToPath } from 'node:url'
import { setupName } from '../src/shared/update-server.ts'

const PORT = 18080
const ADDRESS = `http://127.0.0.1:${PORT}`
const CONFIGURATION = `provider: generic\nurl: ${ADDRESS}\nupdaterCacheDirName: zenthari-updater\n`
const CONTENT_TYPES: Record<string, string> = {
  '.yml': 'text/yaml',
  '.yaml': 'text/yaml',
  '.zip': 'application/zip',
}

const root = fileURLToPath(new URL('..', import.meta.url))
const dist = join(root, 'dist')
const configuration = join(root, 'dev-app-update.yml')

const latest = readLatest()
const [major, minor = '0', patch = ''] = latest.version.split('.')
const next = [major, minor, (Number.parseInt(patch, 10) || 0) + 1].join('.')
const description = latest.text
  .replace(/^version:.*$/m, `version: ${next}`)
  .replaceAll(setupName(latest.version), setupName(next))

const server = createServer((request, response) => {
  console.log(request.method, request.url)
  const path = decodePath(request.url)
  if (path === '/latest.yml') {
    response.writeHead(200, { 'Content-Type': 'text/yaml' }).end(description)
    return
  }
  const file = join(dist, path === `/${setupName(next)}` ? setupName(latest.version) : path)
  if (!file.startsWith(dist + sep) || !statSync(file, { throwIfNoEntry: false })?.isFile()) {
    response.writeHead(404).end('Not found')
    return
  }
  response.writeHead(200, { 'Content-Type': CONTENT_TYPES[extname(file)] ?? 'application/octet-stream' })
  createReadStream(file).pipe(response)
})
server.once('error', (error) => fail(`The feed cannot be opened: ${error.message}`))
server.listen(PORT, '127.0.0.1', start)

function start(): void {
  // A file that a killed run of this script has left behind is not the developer's own, and is not restored.
  const found = existsSync(configuration) ? readFileSync(configuration, 'utf8') : CONFIGURATION
  const own = found === CONFIGURATION ? undefined : found
  process.once('exit', () => {
    if (own === undefined) rmSync(configuration, { force: true })
    else writeFileSync(configuration, own)
    console.log('Restored dev-app-update.yml')
  })
  writeFileSync(configuration, CONFIGURATION)
  console.log(`${latest.version} is offered as ${next} at ${ADDRESS}. dev-app-update.yml points there.`)

  const app = spawn(process.execPath, ['scripts/dev.ts'], { cwd: root, stdio: 'inherit' })
  console.log('App is starting. Go to Settings → Check for updates to test.')
  console.log('Press Ctrl+C to stop everything and restore files.')
  app.once('error', (error) => fail(error.message))
  app.once('exit', (code) => {
    console.log(`App exited (code ${code})`)
    process.exit()
  })
  // The signal ends the application, and its end ends this script.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => app.kill(signal))
}

function readLatest(): { text: string; version: string } {
  const path = join(dist, 'latest.yml')
  if (!existsSync(path)) fail('dist/latest.yml not found.\nBuild the set-up first: npm run build:win')
  const text = readFileSync(path, 'utf8')
  const version = text.match(/^version:(.*)$/m)?.[1]?.trim()
  return version ? { text, version } : fail('Could not parse version from dist/latest.yml')
}

function decodePath(url = '/'): string {
  try {
    return decodeURIComponent(url.replace(/\?.*/, ''))
  } catch {
    return '/'
  }
}

function fail(reason: string): never {
  console.error(reason)
  process.exit(1)
}
