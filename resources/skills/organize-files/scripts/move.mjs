/** Moves and renames files by a plan: all of it is checked first, nothing is written over, and it can be undone. */
import { existsSync } from 'node:fs'
import { mkdir, readdir, rename, rm, rmdir } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path'
import { asStored, besides, Refusal, readJson, run, writeResult } from './shared/command-line.mjs'

const USAGE = `Usage: node move.mjs FOLDER PLAN.json     PLAN.json: { "old name.pdf": "Bills/2026/new name.pdf", … }, both within FOLDER; it is deleted afterwards
       node move.mjs FOLDER UNDO.json     takes it back, with the file that the first run has written`

run(USAGE, { names: ['FOLDER', 'PLAN.json'] }, async (_, [place, list]) => {
  const folder = resolve(place)
  const listed = resolve(list)
  const plan = Object.entries(await readJson(listed)).map(([from, to]) => [findName(folder, from), to])
  // Whether the plan undoes an earlier run. Then the folder is to be as it was before, without the files of this skill.
  const isBack = UNDO.test(basename(listed))
  const isThere = (path) => existsSync(resolve(folder, path))
  // A run that was stopped half-way has moved only some files: the others are still in their place.
  const isLeft = ([from, to]) => isBack && !isThere(from) && isThere(to)
  const moves = plan.filter((move) => move[0] !== move[1] && !isLeft(move))
  const problems = check(folder, moves)
  if (problems.length) throw new Refusal(`Nothing was moved.\n${problems.slice(0, 30).join('\n')}`)
  if (!moves.length) throw new Refusal('The plan moves nothing.')
  // The plan that undoes this run is written first, so that there is one whatever happens.
  const undo = findFree(
    join(folder, `Undo ${new Date().toISOString().slice(0, 19).replace('T', ' ').replaceAll(':', '.')}`),
  )
  await writeResult(
    undo,
    `${JSON.stringify(Object.fromEntries(moves.map(([from, to]) => [to, from])), null, 2)}\n`,
  )
  // Files may take each other's places: those in whose place another comes, or its folder, step aside before the first arrives.
  const taken = new Set(
    moves.flatMap(([, to]) => {
      const names = resolve(folder, to).toLowerCase().split(sep)
      return names.map((_, index) => names.slice(0, index + 1).join(sep))
    }),
  )
  const waiting = moves.map(([from, to]) => ({ from: join(folder, from), to: join(folder, to) }))
  const moveTo = async (move, place) => {
    await rename(move.now ?? move.from, place)
    move.now = place
  }
  const stepAside = (move) => moveTo(move, besides(move.now ?? move.from, `-${waiting.indexOf(move)}.moving`))
  try {
    for (const move of waiting) if (taken.has(move.from.toLowerCase())) await stepAside(move)
    for (const move of waiting) {
      await mkdir(dirname(move.to), { recursive: true })
      await moveTo(move, move.to)
    }
  } catch (error) {
    // Files go back in the same two steps, since one that has arrived may stand where another one was.
    const gone = waiting.filter(({ now }) => now)
    for (const move of gone) if (move.now === move.to) await stepAside(move)
    for (const move of gone) await moveTo(move, move.from)
    await rm(undo)
    throw new Refusal(`Nothing was moved: ${error.message}. A file may be open in another program.`)
  }
  for (const { from } of waiting) await removeEmpty(folder, dirname(from))
  if (dirname(listed) === folder) await rm(listed, { force: true })
  if (isBack) await rm(undo)
  const wayBack = isBack ? 'All is as it was.' : `To take it back: node move.mjs "${folder}" "${undo}"`
  console.log(`Files moved: ${moves.length}. ${wayBack}`)
})

const UNDO = /^Undo \d{4}-\d\d-\d\d .*\.json$/

const findName = (folder, from) =>
  isAbsolute(from) ? from : relative(folder, asStored(resolve(folder, from)))

function findFree(name) {
  let path = `${name}.json`
  for (let number = 2; existsSync(path); number += 1) path = `${name} (${number}).json`
  return path
}

const FORBIDDEN = /[:*?"<>|]|[. ]$|^(?:con|prn|aux|nul|com\d|lpt\d)(?:\.|$)/i

function check(folder, moves) {
  const problems = []
  const targets = new Map()
  const leaving = new Set(moves.map(([from]) => resolve(folder, from).toLowerCase()))
  const isInside = (path) =>
    typeof path === 'string' &&
    path !== '' &&
    !isAbsolute(path) &&
    !relative(folder, resolve(folder, path)).split(sep).includes('..')
  for (const [from, to] of moves) {
    if (!isInside(from) || !isInside(to)) {
      problems.push(`"${from}" → "${to}" would leave the folder.`)
      continue
    }
    const target = resolve(folder, to)
    // Most systems take "A.txt" and "a.txt" for the same file.
    const key = target.toLowerCase()
    if (!existsSync(resolve(folder, from))) problems.push(`"${from}" does not exist.`)
    if (targets.has(key)) problems.push(`"${targets.get(key)}" and "${from}" would both become "${to}".`)
    else if (existsSync(target) && !leaving.has(key))
      problems.push(`"${to}" exists already, so "${from}" cannot become it.`)
    const names = to.split(/[\\/]/)
    if (names.some((name) => FORBIDDEN.test(name)))
      problems.push(`"${to}" is no name that every system allows.`)
    if (names.some((name) => Buffer.byteLength(name) > 255)) problems.push(`"${to}" is too long a name.`)
    targets.set(key, from)
  }
  return problems
}

/** Removes `folder` if it has become empty, and then those above it. */
async function removeEmpty(top, folder) {
  if (folder === top || !folder.startsWith(top)) return
  const rest = await readdir(folder).catch(() => ['?'])
  if (rest.length) return
  await rmdir(folder)
  await removeEmpty(top, dirname(folder))
}
