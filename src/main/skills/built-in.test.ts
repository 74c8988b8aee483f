/*
 * Plays the life of bundled skills through several starts, with a temporary folder as both the
 * home and the application's resources. A first install fills the skills folder, then one copy is
 * edited and one deleted. Two more installs follow, the first with the same bundled content and
 * the second with a newer one. The steps build on each other, so their order cannot be changed.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openBuiltInSkills } from './built-in.ts'
import { deleteFolder } from './folders.ts'

test('what comes with the application is copied once, and renewed only where nobody has changed it', async () => {
  const home = await mkdtemp(join(tmpdir(), 'zenthari-test-'))
  // Has to come before the first `begin`, which asks for the data directory at once.
  process.env.HOME = process.env.USERPROFILE = home
  const resources = join(home, 'resources')
  const bundled = join(resources, 'skills')
  const skills = join(home, '.Zenthari', 'skills')
  const write = async (folder: string, name: string, text: string, file = 'SKILL.md') => {
    await mkdir(join(folder, name), { recursive: true })
    await writeFile(join(folder, name, file), text)
  }
  const read = (name: string) => readFile(join(skills, name, 'SKILL.md'), 'utf8')
  const begin = () => openBuiltInSkills({ whenStopping: () => undefined }, resources)

  // The folder name takes the place of the skill's name here, so the files land directly in
  // `skills-shared`.
  const share = (file: string, text: string) => write(resources, 'skills-shared', text, file)
  // The text names `shared/a.mjs`, and `a.mjs` imports `./b.mjs`, so both belong to the skill;
  // nothing mentions `c.mjs`, which must stay out.
  await write(bundled, 'sharing', 'Run `scripts/shared/a.mjs`.')
  await share('a.mjs', "import './b.mjs'")
  await share('b.mjs', 'one')
  await share('c.mjs', 'for others')

  for (const name of ['kept', 'changed', 'deleted', 'own']) await write(bundled, name, 'one')
  // Lies there before the first install with other content than the bundled skill, so it is never
  // recorded as the application's and is missing from `listNames`.
  await write(skills, 'own', 'by the user')
  await begin().install()
  expect(await begin().listNames()).toEqual(new Set(['kept', 'changed', 'deleted', 'sharing']))

  await write(skills, 'changed', 'by the user')
  await deleteFolder(join(skills, 'deleted'))
  // With "one" the fingerprints equal the recorded ones, although the files have new dates, and
  // nothing is done. With "two" they differ: `kept` is replaced, `changed` no longer matches its
  // record and stays, and `deleted` is only noted as gone.
  for (const text of ['one', 'two']) {
    for (const name of ['kept', 'changed', 'deleted', 'own']) await write(bundled, name, text)
    await share('b.mjs', text)
    await begin().install()
    const shared = join(skills, 'sharing', 'scripts', 'shared')
    expect([await readdir(shared), await readFile(join(shared, 'b.mjs'), 'utf8')]).toEqual([
      ['a.mjs', 'b.mjs'],
      text,
    ])
    expect([await read('kept'), await read('changed'), await read('own')]).toEqual([
      text,
      'by the user',
      'by the user',
    ])
    expect(await readdir(skills)).not.toContain('deleted')
  }
  // The record of `changed` still holds the fingerprint of "one", which the edited folder does not
  // match.
  expect([await begin().isUnchanged('kept'), await begin().isUnchanged('changed')]).toEqual([true, false])
  await rm(home, { recursive: true })
})
