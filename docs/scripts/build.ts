/** Builds the server of the site with all that it serves, into `.next/standalone`. */
import { spawnSync } from 'node:child_process'
import { cpSync, existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const site = fileURLToPath(new URL('..', import.meta.url))
const server = join(site, '.next/standalone/docs')

for (const step of ['scripts/generate-skills-index.ts', 'node_modules/next/dist/bin/next build']) {
  const { status, error } = spawnSync(process.execPath, step.split(' '), {
    cwd: site,
    stdio: 'inherit',
    env: { ...process.env, NEXT_TELEMETRY_DISABLED: '1' },
  })
  if (error) console.error(error.message)
  if (status !== 0) process.exit(status ?? 1)
}

for (const folder of ['.next/static', 'public']) {
  if (existsSync(join(site, folder))) cpSync(join(site, folder), join(server, folder), { recursive: true })
}

// The files of the catalogue are also served as they are.
const { CATALOGUE_FOLDER } = process.env
if (CATALOGUE_FOLDER) {
  const skills = join(server, 'public/skills')
  rmSync(skills, { recursive: true, force: true })
  cpSync(CATALOGUE_FOLDER, skills, { recursive: true })
}
