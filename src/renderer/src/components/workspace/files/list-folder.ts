import type { OrFailed } from '#shared/answers.ts'
import { unpackFolder } from '#shared/packed-folder.ts'
import type { DirEntry } from '#shared/services/file-operations.ts'
import { asFailed } from '../../../base/ipc/or-failed.ts'
import { type SessionPlace, sessionFiles } from '../../../base/ipc/session-files.ts'
import { texts } from '../../../locales/texts.ts'
import { sortEntries } from '../../dialogs/folder-entries.ts'

interface Listing {
  entries: DirEntry[]
  hasMore: boolean
}

/** How many entries of a server's folder are fetched first: they fill the tree at once, and the others follow. */
const FIRST_PART = 200
const NEXT_PART = 2000
/** Nobody looks through more entries. A user who wants them can ask for them. */
export const MOST_UNASKED = 5000

/** Each part has all entries so far, `known` included. After a failure, nothing follows. */
export async function* listFolder(
  place: SessionPlace,
  path: string,
  known: DirEntry[] = [],
  most = MOST_UNASKED,
): AsyncGenerator<OrFailed<Listing>> {
  const isRemote = Boolean(place.sshConnectionId)
  const collator = new Intl.Collator(texts.language)
  let [entries, hasMore] = [known, true]
  while (hasMore && entries.length < most) {
    const from = entries.length
    const part = isRemote ? { from, most: from ? NEXT_PART : FIRST_PART } : {}
    const answer = await sessionFiles(place)('listDir', { path, followsLinks: true, ...part }).catch(asFailed)
    if (answer.error !== undefined) return yield answer
    entries = await sortEntries(withoutTwins(entries, unpackFolder(answer)), collator)
    hasMore = answer.hasMore ?? false
    yield { entries, hasMore }
  }
}

/** A folder that has changed meanwhile may give an entry twice. */
function withoutTwins(known: DirEntry[], found: DirEntry[]): DirEntry[] {
  if (!known.length) return found
  const names = new Set(known.map(({ name }) => name))
  return [...known, ...found.filter(({ name }) => !names.has(name))]
}
