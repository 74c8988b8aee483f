/** The last of what a terminal has printed, for whoever opens its tab again. */
const MOST = 1024 * 1024
const FIRST_ROOM = 64 * 1024

/** Full-screen programs draw on a second screen, and lead back to the first one when they end. */
const SECOND_SCREEN = '\x1b[?1049'
const ON = 'h'.charCodeAt(0)

export class KeptOutput {
  /** How much has been printed in all. */
  end = 0
  /** Output is copied in here, since each piece as it arrives may keep a much larger buffer in memory. */
  #room = Buffer.allocUnsafeSlow(FIRST_ROOM)
  #length = 0
  isOnSecondScreen = false

  add(output: Buffer): void {
    this.end += output.length
    const change = output.lastIndexOf(SECOND_SCREEN)
    if (change >= 0) this.isOnSecondScreen = output[change + SECOND_SCREEN.length] === ON
    const piece = output.subarray(-MOST)
    if (this.#length + piece.length > this.#room.length) this.#makeRoom(piece.length)
    this.#length += piece.copy(this.#room, this.#length)
  }

  read(): Buffer {
    const kept = this.#room.subarray(Math.max(0, this.#length - MOST), this.#length)
    if (kept.length === this.end) return Buffer.from(kept)
    // The cut may go through a character or a colour sequence, so the first line is left out.
    const whole = kept.subarray(kept.indexOf('\n') + 1)
    const change = whole.indexOf(SECOND_SCREEN)
    const beganThere = change < 0 ? this.isOnSecondScreen : whole[change + SECOND_SCREEN.length] !== ON
    return Buffer.concat([Buffer.from(beganThere ? `${SECOND_SCREEN}h` : ''), whole])
  }

  /** The buffer gets twice the size of what it keeps, so that not every piece moves all of it. */
  #makeRoom(needed: number): void {
    const kept = this.#room.subarray(Math.max(0, this.#length + needed - MOST), this.#length)
    const isLarge = kept.length + needed > this.#room.length / 2
    const size = isLarge ? Math.min(2 * MOST, (kept.length + needed) * 2) : this.#room.length
    const room = size > this.#room.length ? Buffer.allocUnsafeSlow(size) : this.#room
    this.#length = kept.copy(room)
    this.#room = room
  }
}
