/** Collects what is to be reviewed: all changes since the branch began, also those that are not committed or not yet known to git. */
import { execFile } from 'node:child_process'
import { lstat, readFile } from 'node:fs/promises'
import { devNull } from 'node:os'
import { join, resolve } from 'node:path'
import { promisify } from 'node:util'
import { Refusal, run, writeResult } from './shared/command-line.mjs'

const USAGE = `Usage: node changes.mjs PROJECT --out CHANGES.diff
  [--base main]       since the branch left this one; without it, the main branch is looked for
  [--base HEAD]       only what is not committed
  [--commit abc123]   only this commit`

/** Files that are written by programs: reviewing them finds nothing. */
const GENERATED = {
  files: [
    ...['package-lock.json', 'yarn.lock', 'pnpm-lock.yaml', 'Cargo.lock', 'poetry.lock', 'uv.lock', 'go.sum'],
    ...['composer.lock', 'Gemfile.lock'],
  ],
  endings: ['.min.js', '.min.css', '.snap', '.map'],
  folders: ['dist', 'vendor', 'node_modules'],
}
const isGenerated = (name) => {
  const folders = name.split('/')
  const file = folders.pop()
  return (
    GENERATED.files.includes(file) ||
    GENERATED.endings.some((ending) => file.endsWith(ending)) ||
    GENERATED.folders.some((folder) => folders.includes(folder))
  )
}
/** `GENERATED` as patterns for git. To name all other files instead could make the command too long. */
const WITHOUT_GENERATED = [
  ...GENERATED.files,
  ...GENERATED.endings.map((ending) => `*${ending}`),
  ...GENERATED.folders.map((folder) => `${folder}/**`),
].map((pattern) => `:(top,exclude,glob)**/${pattern}`)

run(
  USAGE,
  {
    names: ['PROJECT'],
    options: { out: { type: 'string' }, base: { type: 'string' }, commit: { type: 'string' } },
  },
  async (options, [place]) => {
    if (!options.out)
      throw new Refusal('Say where the changes go, outside of the project: --out "CHANGES.diff".')
    const folder = (await git(resolve(place), [], 'rev-parse', '--show-toplevel')).trim()
    const filters = await findOwnFilters(folder)
    const ask = (...args) => git(folder, filters, ...args)
    const range = await findRange(ask, options)
    // `--function-context` shows the whole function around each change, so that it can be understood.
    const settings = ['--no-ext-diff', '--no-textconv', '--no-color', '--find-renames', '--function-context']
    const files = (await ask('diff', '--numstat', '--no-renames', '-z', WITHIN, ...range))
      .split('\0')
      .filter(Boolean)
      .map((line) => line.split('\t'))
    const isOpen = !options.commit
    const added = isOpen
      ? (await ask('ls-files', '--others', '--exclude-standard', '-z')).split('\0').filter(Boolean)
      : []
    const diff = await ask('diff', ...settings, WITHIN, ...range, '--', ':/', ...WITHOUT_GENERATED)
    const news = await Promise.all(
      added.filter((name) => !isGenerated(name)).map((name) => showNew(folder, name)),
    )
    if (!diff && !news.length)
      throw new Refusal('Nothing has changed there. Name another --base, or a --commit.')
    await writeResult(resolve(options.out), [diff, ...news].join('\n'), options.replace)
    console.log(`Written: ${resolve(options.out)}, compared with ${range.join(' ')}\n`)
    console.log('| File | Added | Removed |  |\n| --- | --- | --- | --- |')
    for (const [plus, minus, name] of files)
      console.log(`| ${name} | ${plus} | ${minus} | ${isGenerated(name) ? 'generated, left out' : ''} |`)
    for (const name of added)
      console.log(`| ${name} |  |  | new, not known to git${isGenerated(name) ? ', left out' : ''} |`)
    if (isOpen) console.log(`\n${await ask('log', '--oneline', '-n', '30', `${range[0]}..HEAD`)}`)
  },
)

/** Keeps git from looking for changes within submodules, which it would do by their own settings. */
const WITHIN = '--ignore-submodules=dirty'

/** Overrules settings of the project, which may be anybody's and name programs for git to run. */
const SETTINGS = [
  'core.fsmonitor=false',
  `core.hooksPath=${devNull}`,
  'log.showSignature=false',
  // Without this, names with other than English letters would come as numbers.
  'core.quotePath=false',
].flatMap((setting) => ['-c', setting])

/**
 * Filters are programs that change files on their way into git. Answers those that the project itself names; the user's own
 * go on working.
 */
async function findOwnFilters(folder) {
  // Git 2.25, as on many servers, cannot list all settings with the place of each.
  const list = async (place) =>
    (await git(folder, [], 'config', place, '--includes', '--list', '--name-only', '-z')).split('\0')
  const own = await list('--local')
  if (own.includes('extensions.worktreeconfig')) own.push(...(await list('--worktree')))
  return own.filter((name) => /^filter\..*\.(clean|process|required)$/s.test(name))
}

async function git(folder, unset, ...args) {
  const off = unset.map((name) => [name, name.endsWith('.required') ? 'false' : ''])
  // Filters are switched off in two ways: a command line cuts a name at its "=", and git before 2.31 does not know these
  // variables, which the user may have set as well.
  const first = Number(process.env.GIT_CONFIG_COUNT ?? 0)
  const given = off.flatMap(([name, value], index) => [
    [`GIT_CONFIG_KEY_${first + index}`, name],
    [`GIT_CONFIG_VALUE_${first + index}`, value],
  ])
  const settings = [...SETTINGS, ...off.flatMap(([name, value]) => ['-c', `${name}=${value}`])]
  try {
    const { stdout } = await promisify(execFile)('git', [...settings, ...args], {
      cwd: folder,
      env: {
        ...process.env,
        ...Object.fromEntries(given),
        GIT_CONFIG_COUNT: String(first + unset.length),
        // In a partial clone, git would fetch what is missing, by a program that the project names.
        GIT_ALLOW_PROTOCOL: 'none',
        // The refusal below is known by its words, which git translates.
        LANGUAGE: 'en',
      },
      maxBuffer: 1 << 28,
      windowsHide: true,
    })
    return stdout
  } catch (error) {
    if (error.code === 'ENOENT')
      throw new Refusal(
        'git was not found, or the folder does not exist. Review the files that the user names.',
      )
    // Git before 2.35 names the way that is closed to it, and later ones the "promisor".
    if (/promisor|transport '.*' not allowed/.test(error.stderr))
      throw new Refusal(
        `This project is a partial clone, and a part of the changes has not been fetched yet. Run this once in the project, then try again: git ${args.join(' ')}`,
      )
    throw new Refusal(`git ${args[0]}: ${(error.stderr || error.message).trim()}`)
  }
}

async function findRange(ask, { base, commit }) {
  /** Answers the number of a commit: the name of a branch may be a command, and refusals show the call for others to run. */
  const find = (name) =>
    ask('rev-parse', '--verify', '--quiet', `${name}^{commit}`).then(
      (number) => number.trim(),
      () => undefined,
    )
  if (commit) {
    const number = await find(commit)
    if (!number) throw new Refusal(`There is no commit "${commit}".`)
    // The first commit has none before it, so it is compared with the empty tree, which every repository knows.
    return [(await find(`${number}~1`)) ?? '4b825dc642cb6eb9a060e54bf8d69288fbee4904', number]
  }
  if (base && !(await find(base))) throw new Refusal(`There is no branch or commit "${base}".`)
  const names = base
    ? [base]
    : ['origin/HEAD', 'origin/main', 'origin/master', 'main', 'master', 'develop', 'HEAD']
  for (const name of names) {
    if (!(await find(name))) continue
    const start = (await ask('merge-base', name, 'HEAD')).trim()
    return [start]
  }
  throw new Refusal('The project has no commits yet. Review its files one by one.')
}

/** Files that hold keys and passwords: that they would be committed is all that a review has to know. */
const SECRET =
  /(?:^|\/)(?:\.env(?!.*(?:example|sample|template))[^/]*|id_[a-z\d]+|.*\.(?:pem|key|p12|pfx|keystore))$/i

async function showNew(folder, name) {
  const path = join(folder, name)
  const found = await lstat(path)
  const isShown = found.isFile() && found.size < 300_000 && !SECRET.test(name)
  const bytes = isShown ? await readFile(path) : Buffer.alloc(1)
  const text = SECRET.test(name)
    ? '(not shown: by its name it holds keys or passwords, and nothing keeps it out of the repository)'
    : bytes.includes(0)
      ? '(not shown: no text, very large, a link, or a project of its own)'
      : bytes.toString('utf8').trimEnd()
  return `diff --git a/${name} b/${name}\nnew file, not known to git\n${text
    .split('\n')
    .map((line) => `+${line}`)
    .join('\n')}\n`
}
