/** What the server says of the newest release. Nothing of it is believed that the download could not be checked against. */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setupName, UPDATE_FOLDER, UPDATE_SERVER } from '#shared/update-server.ts'
import { readAtMost } from '../at-most.ts'
import { APPLICATION } from '../installation.ts'
import { unlessMissing } from '../unless-missing.ts'
import { failure } from './failure.ts'
import { receive } from './receive.ts'
import { readReleaseNotes, readScalar } from './release-text.ts'

export interface Feed {
  /** Ends with a slash. */
  address: URL
  /** Whether it is the feed of a developer, who tries out a whole update. */
  isForDevelopment: boolean
}

export interface Release {
  version: string
  setup: URL
  size: number
  /** In Base64, as the feed has it. */
  sha512: string
  /** Plain text. */
  notes: string
}

const LARGEST_DESCRIPTION = 1024 * 1024

/** Answers nothing while there is no update server. `npm run test-update` writes a file that names one for a test. */
export async function findFeed(): Promise<Feed | undefined> {
  const own = await readFile(join(APPLICATION, 'dev-app-update.yml'), 'utf8').catch(unlessMissing)
  const address = own === null ? UPDATE_SERVER && UPDATE_SERVER + UPDATE_FOLDER : readScalar(own, 'url')
  if (!address) return undefined
  return {
    address: new URL(address.endsWith('/') ? address : `${address}/`),
    isForDevelopment: own !== null,
  }
}

/** Answers nothing when nothing was published yet. */
export async function readLatest({ address }: Feed): Promise<Release | undefined> {
  const file = await receive(new URL('latest.yml', address))
  if (!file) return undefined
  const text = await readAtMost(file, LARGEST_DESCRIPTION, () =>
    failure('UNSAFE', 'latest.yml is no description of a release.'),
  )
  return parseRelease(text.toString(), address)
}

export function parseRelease(text: string, feed: URL): Release {
  const version = readScalar(text, 'version') ?? ''
  // The version becomes part of a file's name.
  if (!/^\d+\.\d+\.\d+[\w.+-]*$/.test(version)) throw failure('UNSAFE', 'latest.yml names no version.')
  const name = readScalar(text, 'path')
  if (name !== setupName(version))
    throw failure('UNSAFE', `latest.yml offers ${name ?? 'nothing'} in place of ${setupName(version)}.`)
  const sha512 = readScalar(text, 'sha512') ?? ''
  const size = Number(readScalar(text, 'size'))
  if (!/^[\w+/]{86}==$/.test(sha512) || !Number.isSafeInteger(size) || size <= 0)
    throw failure('UNSAFE', 'latest.yml lacks the size or the checksum of the set-up.')
  return {
    version,
    setup: new URL(encodeURIComponent(name), feed),
    size,
    sha512,
    notes: readReleaseNotes(text),
  }
}
