/** Puts small faults into a source file, one at a time, and sees whether the tests notice. The file is put back each time. */
import { spawn } from 'node:child_process'
import { existsSync, rmSync, writeFileSync } from 'node:fs'
import { readFile, rm, writeFile } from 'node:fs/promises'
import { resolve } from 'node:path'
import { Refusal, run } from './shared/command-line.mjs'

const USAGE = `Usage: node check-tests.mjs SOURCE --run "COMMAND"     COMMAND: the tests of this file, as typed in the project's folder
  [--lines 10-80]   only there
  [--most 15]       so many faults
  [--in PROJECT]    the folder in which the command runs; else the current one`

/** The faults that are tried: mistakes that people really make, in signs that most languages share. */
const FAULTS = [
  [/===/g, '!=='],
  [/!==/g, '==='],
  [/(?<![=!<>])==(?!=)/g, '!='],
  [/(?<![!])!=(?!=)/g, '=='],
  [/(?<=\s)<=(?=\s)/g, '<'],
  [/(?<=\s)>=(?=\s)/g, '>'],
  [/(?<=\s)<(?=\s)/g, '<='],
  [/(?<=\s)>(?=\s)/g, '>='],
  [/&&/g, '||'],
  [/\|\|/g, '&&'],
  [/(?<=\s)and(?=\s)/g, 'or'],
  [/(?<=\s)or(?=\s)/g, 'and'],
  [/\btrue\b/g, 'false'],
  [/\bfalse\b/g, 'true'],
  [/\bTrue\b/g, 'False'],
  [/\bFalse\b/g, 'True'],
  [/(?<=[\w)\]] )\+(?= [\w(])/g, '-'],
  [/(?<=[\w)\]] )-(?= [\w(])/g, '+'],
  [/(?<=[\w)\]] )\*(?= [\w(])/g, '/'],
  [/(?<![\w.])0(?![\w.])/g, '1'],
  [/(?<![\w.])1(?![\w.])/g, '2'],
  [/(?<=\b(?:if|while) ?\()(?=[^\n]*\)\s*(?:\{|$|return|throw|continue|break))/g, '!('],
]

// The order guards the user's file: refuse early, see the tests pass, save a copy, and only then
// write the first fault. The copy goes away only when every fault has been tried and the source
// put back.
run(
  USAGE,
  {
    names: ['SOURCE'],
    options: {
      run: { type: 'string' },
      lines: { type: 'string' },
      most: { type: 'string' },
      in: { type: 'string' },
    },
  },
  async (options, [place]) => {
    const path = resolve(place)
    const folder = resolve(options.in ?? '.')
    const saved = `${path}.original`
    if (!options.run) throw new Refusal(`Say how the tests are run.\n${USAGE}`)
    if (existsSync(saved)) {
      throw new Refusal(
        `${saved} is left from a run that broke off. Compare it with ${path}: it is the file as it was. Put it back or delete it, then run this again.`,
      )
    }
    // Kept as bytes, so that what is put back equals the file exactly, even where it is not valid
    // UTF-8.
    const original = await readFile(path)
    const source = original.toString('utf8')
    const faults = choose(listFaults(source, options.lines), Number(options.most ?? 15))
    if (!faults.length)
      throw new Refusal('There is nothing in these lines that could be changed in a small way.')
    const start = Date.now()
    // Tests that fail already would make every fault look noticed. This run also gives the measure
    // for the time limit.
    const first = await test(options.run, folder, 600_000)
    if (!first.isGood)
      throw new Refusal(`The tests fail without any fault. Mend that first:\n${first.output}`)
    // Four times the first run, but at least ten seconds: 5 seconds allow 20, while 1 second still
    // allows 10.
    const limit = Math.max(10_000, (Date.now() - start) * 4)
    // The flag "wx" fails if the copy exists by now, so an earlier original is never overwritten.
    await writeFile(saved, original, { flag: 'wx' })
    // Synchronous, because a signal handler that exits right afterwards could not wait for a
    // promise.
    const putBack = () => writeFileSync(path, original)
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
      process.once(signal, () => {
        putBack()
        rmSync(saved)
        process.exit(1)
      })
    }
    const missed = []
    try {
      for (const fault of faults) {
        await writeFile(path, fault.text)
        const { isGood } = await test(options.run, folder, limit)
        // Comes before the file is put back: if it no longer holds the fault, someone has edited
        // it during the tests, and writing the original would destroy their work.
        if ((await readFile(path, 'utf8')) !== fault.text) {
          throw new Refusal(
            `${path} was changed by somebody else meanwhile. It as it was before is in ${saved}.`,
          )
        }
        // Tests that still pass have not seen the fault.
        if (isGood) missed.push(fault)
        putBack()
      }
    } catch (error) {
      // The only refusal inside this block is the one about a foreign change, and there the file
      // must stay as it is. After any other error the source is put back. The copy remains in both
      // cases.
      if (!(error instanceof Refusal)) putBack()
      throw error
    }
    await rm(saved)
    console.log(`${faults.length - missed.length} of ${faults.length} faults were noticed.`)
    for (const { line, before, after } of missed)
      console.log(`\nNot noticed, line ${line}:\n- ${before}\n+ ${after}`)
  },
)

function listFaults(source, lines) {
  // "10-80" gives both ends. "10" alone leaves "last" undefined, and the check below then takes
  // that one line.
  const [first, last] = lines?.split('-').map(Number) ?? [1, Number.POSITIVE_INFINITY]
  const all = source.split('\n')
  const faults = []
  for (const [index, before] of all.entries()) {
    // Leaves out lines that begin like a comment or an import, where a fault would tell nothing
    // about the tests.
    const isCode = !/^\s*(?:\/\/|#|\*|\/\*|import\b|from\b|"""|export \* )/.test(before)
    if (!isCode || index + 1 < first || index + 1 > (last ?? first)) continue
    for (const [pattern, replacement] of FAULTS) {
      for (const found of before.matchAll(pattern)) {
        if (isInText(before, found.index)) continue
        // The pattern for conditions matches an empty place right behind the bracket, so there
        // "end" equals the index, and negate begins at the condition itself.
        const end = found.index + found[0].length
        const after =
          replacement === '!('
            ? negate(before, end)
            : before.slice(0, found.index) + replacement + before.slice(end)
        // A condition that does not close on its own line gives undefined and is passed over.
        if (after)
          faults.push({
            line: index + 1,
            before: before.trim(),
            after: after.trim(),
            text: all.with(index, after).join('\n'),
          })
      }
    }
  }
  return faults
}

/** Negates the condition of an "if", up to its closing bracket. */
function negate(line, start) {
  // Begins at 1, since the opening bracket stands before "start". In "if (a(b)) {" the inner pair
  // goes to 2 and back, and the result is "if (!(a(b))) {".
  let depth = 1
  for (let place = start; place < line.length; place += 1) {
    depth += { '(': 1, ')': -1 }[line[place]] ?? 0
    if (!depth) return `${line.slice(0, start)}!(${line.slice(start, place)})${line.slice(place)}`
  }
  return undefined
}

/**
 * An odd number of the same quote before the place means that a text is open there: in `x = "a &&
 * b"`, one stands before the "&&".
 */
const isInText = (line, place) =>
  ['"', "'", '`'].some((sign) => (line.slice(0, place).split(sign).length - 1) % 2 === 1)

/** Chooses faults from the whole file, one in each line before any line has two. */
function choose(faults, most) {
  const byLine = [...Map.groupBy(faults, ({ line }) => line).values()]
  const ordered = []
  // Round 0 takes the first fault of each line, round 1 the second, and so on until all are
  // placed. No faults means no round.
  for (let round = 0; ordered.length < faults.length; round += 1)
    ordered.push(...byLine.flatMap((own) => own[round] ?? []))
  // Keeps at least one fault for each line, so that the steps below reach the end of the file and
  // not only its first lines.
  const firsts = ordered.slice(0, Math.max(most, byLine.length))
  const step = Math.max(1, firsts.length / most)
  // With 40 lines and 15 wanted, the step is about 2.67, which takes the places 0, 2, 5 and so on
  // up to 37.
  return Array.from({ length: Math.min(most, firsts.length) }, (_, index) => firsts[Math.floor(index * step)])
}

/** A fault can make the tests run for ever: that counts as noticed. */
function test(command, cwd, limit) {
  // Never rejects: a command that cannot be started answers as a failed one, with the message as
  // its output.
  return new Promise((done) => {
    // Elsewhere than on Windows "detached" gives the command a process group of its own, which the
    // negative id below needs to stop all of it.
    const isWindows = process.platform === 'win32'
    const child = spawn(command, {
      cwd,
      shell: true,
      detached: !isWindows,
      windowsHide: true,
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    let output = ''
    for (const stream of [child.stdout, child.stderr]) {
      stream.on('data', (chunk) => {
        // Keeps only the last 3000 characters, so that a fault which prints without end cannot
        // fill the memory.
        output = (output + chunk).slice(-3000)
      })
    }
    const late = setTimeout(() => {
      // Stops the command with all processes that it has started.
      if (isWindows) spawn('taskkill', ['/pid', String(child.pid), '/t', '/f'])
      else process.kill(-child.pid, 'SIGKILL')
    }, limit)
    child.once('error', ({ message }) => {
      clearTimeout(late)
      done({ isGood: false, output: message })
    })
    // May run twice, from "close" and from the timer; a promise keeps its first answer, so the
    // second call changes nothing. A command that was killed has null as its code, which counts as
    // failed.
    const end = (code) => {
      for (const stream of [child.stdout, child.stderr]) stream.destroy()
      done({ isGood: code === 0, output })
    }
    child.once('close', end)
    child.once('exit', (code) => {
      // The limit ends with the command itself, not with its output, or it could strike after the
      // command is done.
      clearTimeout(late)
      // Does not wait for the end of the output, which a process that the command has left running may keep open, such as a
      // build server.
      setTimeout(end, 200, code)
    })
  })
}
