/**
 * Some files grow beyond all measure once they are opened. What deals with them runs as a process of its own, with
 * limits for time and memory: a thread that uses up its memory takes the whole host with it.
 */
import { type ExecFileException, execFile } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { promisify } from 'node:util'
import { errorMessage } from '#shared/error-message.ts'

const LIMIT_MS = 30_000
const LARGEST_HEAP_MB = 768
const LARGEST_ANSWER = 100 * 1024 * 1024

/** Answers what the program prints. Fails with what the program prints as its error, or with `tooMuch` at a limit. */
export async function runProgram(
  program: URL,
  args: string[],
  { signal, tooMuch }: { signal: AbortSignal; tooMuch: string },
): Promise<string> {
  const heap = `--max-old-space-size=${LARGEST_HEAP_MB}`
  try {
    const { stdout } = await promisify(execFile)(process.execPath, [heap, fileURLToPath(program), ...args], {
      signal,
      timeout: LIMIT_MS,
      killSignal: 'SIGKILL',
      maxBuffer: LARGEST_ANSWER,
      windowsHide: true,
    })
    return stdout
  } catch (error) {
    signal.throwIfAborted()
    const { code, stderr } = error as ExecFileException
    if (code === FAILED) throw new Error(stderr)
    const couldNotStart = typeof code === 'string' && code !== 'ERR_CHILD_PROCESS_STDIO_MAXBUFFER'
    throw couldNotStart ? error : Object.assign(new Error(tooMuch), { code: 'EFBIG' })
  }
}

const FAILED = 1

/** Called by a program that `runProgram` has started: prints the answer, or what went wrong. */
export async function answerWith(work: (args: string[]) => string | Promise<string>): Promise<void> {
  try {
    process.stdout.write(await work(process.argv.slice(2)))
  } catch (error) {
    process.stderr.write(errorMessage(error))
    process.exitCode = FAILED
  }
}
