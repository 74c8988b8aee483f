/**
 * A command's output on its way to the page: in the order in which it was printed, and once per frame, since a
 * page that gets thousands of pieces a second can do nothing else.
 */
import { type FollowedProcess, isRunning } from './start-command.ts'

const FRAME_MS = 16
/** A command that prints more than this in a frame waits, as it would for a slow terminal. */
const FRAME_LENGTH = 64 * 1024

/** How much of the end is always sent: there a build or a test tells what has failed. */
const END_LENGTH = 4000

interface LiveOutput {
  send(text: string): void
  /** While the receiver is behind, the command waits as well. */
  isBehind?(): boolean
  /** How much output is sent while it is printed. Of what the command prints beyond this, only the end is sent. */
  limit?: number
}

/** Answers the function that sends the rest and stops listening: what a command leaves running may print for days. */
export function sendLive(
  child: FollowedProcess,
  { send, isBehind = () => false, limit = Infinity }: LiveOutput,
): () => void {
  const streams = [child.stdout, child.stderr]
  let accepted = 0
  let waiting = ''
  let end = ''
  let frame: NodeJS.Timeout | undefined

  const nextFrame = () => {
    if (isBehind()) frame = setTimeout(nextFrame, FRAME_MS)
    else sendFrame()
  }
  const sendFrame = () => {
    frame = undefined
    for (const stream of streams) stream?.resume()
    if (!waiting) return
    frame = setTimeout(nextFrame, FRAME_MS)
    send(waiting)
    waiting = ''
  }
  const add = (text: string) => {
    if (accepted > limit) {
      end = (end + text).slice(-END_LENGTH)
      return
    }
    accepted += text.length
    waiting += text
    if (!frame) nextFrame()
    // Output is not paused once the command has ended, since its last part has little time to arrive.
    else if (waiting.length > FRAME_LENGTH && isRunning(child)) for (const stream of streams) stream?.pause()
  }
  for (const stream of streams) stream?.on('data', add)

  return () => {
    for (const stream of streams) stream?.off('data', add)
    clearTimeout(frame)
    waiting += end.toWellFormed()
    sendFrame()
  }
}
