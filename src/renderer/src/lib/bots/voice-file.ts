/** A recording in a form that transcription services take: as it is, or as a WAV file. */
import { fromBase64 } from '../../base/from-base64.ts'
import { countOpusMs } from './opus-length.ts'

const TAKEN = new Set(
  ['mpeg', 'mp3', 'mpga', 'mp4', 'm4a', 'x-m4a', 'wav', 'x-wav', 'wave', 'webm'].map(
    (type) => `audio/${type}`,
  ),
)

const EXTENSIONS: [RegExp, string][] = [
  [/mpeg|mp3|mpga/, 'mp3'],
  [/m4a/, 'm4a'],
  [/mp4/, 'mp4'],
  [/wav/, 'wav'],
  [/webm/, 'webm'],
  [/ogg|opus/, 'ogg'],
]

/** A higher rate adds nothing to speech. */
const SAMPLE_RATE = 16_000
/** A longer WAV file would be over the 25 MB that services take. */
const LONGEST_MS = 12 * 60_000

export const normalizeMediaType = (type = '') => (type.split(';')[0] ?? '').trim().toLowerCase()

/** Undefined for a recording that is too long. */
export async function toUpload(base64: string, mediaType: string): Promise<File | undefined> {
  const bytes = fromBase64(base64)
  const found = detectAudioMediaType(bytes)
  // The bytes tell the type, whatever the platform calls it.
  const type = found ?? mediaType
  const isTaken = TAKEN.has(type) && (found !== undefined || !type.includes('wav'))
  const ms = isTaken ? undefined : countOpusMs(bytes)
  if (ms !== undefined && ms > LONGEST_MS) return undefined
  // Only a recording of known length is decoded, since nobody knows how much memory another would take. The service may read
  // that as it is.
  const wave = ms === undefined ? undefined : await toWave(bytes)
  return wave ? nameFile(wave, 'audio/wav') : nameFile(bytes, type)
}

/** Services tell the format by the name of the file. */
function nameFile(bytes: Uint8Array<ArrayBuffer>, type: string): File {
  const extension = EXTENSIONS.find(([pattern]) => pattern.test(type))?.[1] ?? 'bin'
  return new File([bytes], `audio.${extension}`, { type })
}

function detectAudioMediaType(bytes: Uint8Array): string | undefined {
  const text = (start: number, end: number) => String.fromCharCode(...bytes.subarray(start, end))
  if (text(0, 4) === 'RIFF' && text(8, 12) === 'WAVE') return 'audio/wav'
  if (text(0, 3) === 'ID3' || (bytes[0] === 0xff && ((bytes[1] ?? 0) & 0xe0) === 0xe0)) return 'audio/mpeg'
  if (text(4, 8) === 'ftyp') return 'audio/mp4'
  if (text(0, 4) === '\x1aE\xdf\xa3') return 'audio/webm'
  return text(0, 4) === 'OggS' ? 'audio/ogg' : undefined
}

/** Undefined where the browser cannot read it: the service may. */
async function toWave(bytes: Uint8Array<ArrayBuffer>): Promise<Uint8Array<ArrayBuffer> | undefined> {
  try {
    const decoder = new OfflineAudioContext(1, 1, SAMPLE_RATE)
    return encodeWave(await decoder.decodeAudioData(bytes.slice().buffer))
  } catch (error) {
    console.warn('[PluginAutoReply] Failed to transcode audio to wav', error)
    return undefined
  }
}

type Sound = Pick<AudioBuffer, 'length' | 'numberOfChannels' | 'sampleRate' | 'getChannelData'>

const HEADER_BYTES = 44
const SAMPLE_BYTES = 2

/** The channels side by side, as whole numbers of 16 bits. */
function encodeWave(sound: Sound): Uint8Array<ArrayBuffer> {
  const { length, numberOfChannels, sampleRate } = sound
  const frameBytes = numberOfChannels * SAMPLE_BYTES
  const view = new DataView(new ArrayBuffer(HEADER_BYTES + length * frameBytes))
  const write = (at: number, text: string) => {
    for (const [index, letter] of [...text].entries()) view.setUint8(at + index, letter.charCodeAt(0))
  }
  write(0, 'RIFF')
  view.setUint32(4, view.byteLength - 8, true)
  write(8, 'WAVEfmt ')
  view.setUint32(16, 16, true)
  view.setUint16(20, 1, true)
  view.setUint16(22, numberOfChannels, true)
  view.setUint32(24, sampleRate, true)
  view.setUint32(28, sampleRate * frameBytes, true)
  view.setUint16(32, frameBytes, true)
  view.setUint16(34, SAMPLE_BYTES * 8, true)
  write(36, 'data')
  view.setUint32(40, length * frameBytes, true)
  for (let channel = 0; channel < numberOfChannels; channel++) {
    const samples = sound.getChannelData(channel)
    for (let frame = 0; frame < length; frame++) {
      const sample = Math.max(-1, Math.min(1, samples[frame] ?? 0))
      const at = HEADER_BYTES + frame * frameBytes + channel * SAMPLE_BYTES
      view.setInt16(at, sample * (sample < 0 ? 0x8000 : 0x7fff), true)
    }
  }
  return new Uint8Array(view.buffer)
}
