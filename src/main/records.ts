/**
 * Records that the user keeps in a JSON file, such as servers and bots. Their keys and passwords stand in the protected
 * storage, and the file tells at most that there are some. Who edits the file may write one there: it moves.
 */
import type { RecordPatch } from '#shared/record-patch.ts'
import { deleteSecret, readSecret, writeSecret } from './ipc/secrets/secrets.ts'
import type { JsonFile } from './json-file.ts'

interface Records<Item> {
  /** The list as it was parsed. It may be a part of a larger file. */
  file: JsonFile<unknown[]>
  /** Completes a record that people have written, whatever stands in its fields: a broken one costs none of the others. */
  mend?(item: Item): Item
  /** What the secrets are filed under, together with the record's id. */
  owner: string
  /**
   * What is secret in the given fields, by a name for each. Empty where the file only has its place; undefined where a
   * record does not even tell whether there is one, and where a patch does not touch it.
   */
  secretsOf(fields: RecordPatch<Item>): Partial<Record<string, string | null>>
  /** With these in the place of its own; an empty one means that the value is elsewhere, or that there is none. */
  withSecrets(item: Item, values: Record<string, string>): Item
}

export function openRecords<Item extends { id: string }>(kind: Records<Item>) {
  const { file, owner, secretsOf, withSecrets, mend = (item) => item } = kind
  const nameOf = (id: string, field: string) => ({ owner: `${owner} ${id}`, field })

  const isItem = (entry: unknown): entry is Item => typeof Object(entry).id === 'string'
  const itemsIn = (entries: unknown[]) => entries.filter(isItem).map(mend)
  const read = async () => itemsIn(await file.read())

  const change = (edit: (items: Item[]) => Item[]): Promise<void> =>
    file.change((entries) => {
      const items = [...edit(itemsIn(entries))]
      // What is no record costs none of the others, and keeps its place until its user has mended it.
      const placed = entries.flatMap((entry) => (isItem(entry) ? items.splice(0, 1) : [entry]))
      return [...placed, ...items]
    })

  const changeOne = (id: string, edit: (item: Item) => Item) =>
    change((items) => {
      const index = items.findIndex((item) => item.id === id)
      return items.map((item, place) => (place === index ? edit(item) : item))
    })

  const fillSecrets = async (item: Item): Promise<Item> => {
    const values: Record<string, string> = {}
    for (const [name, left] of Object.entries(secretsOf(item))) {
      // A value that somebody has written into the file is newer than the stored one.
      values[name] = left || ((await readSecret(nameOf(item.id, name))) ?? '')
    }
    return withSecrets(item, values)
  }

  /** Answers what the file has in their place. */
  const putAway = async (id: string, secrets: ReturnType<typeof secretsOf>, before?: Item) => {
    const inFile = before ? secretsOf(before) : {}
    const left: Record<string, string> = {}
    for (const [name, value] of Object.entries(secrets)) {
      if (value === undefined) continue
      left[name] = ''
      if (value) {
        const isKept = await writeSecret(nameOf(id, name), value)
        // Without a protected storage, what was in the file already has no other lasting place.
        if (!isKept && inFile[name]) left[name] = value
      } else if (before) await deleteSecret(nameOf(id, name))
    }
    return left
  }

  return {
    /** Without their secrets, which only a protected storage that is open tells. */
    read,

    async readWithSecrets(): Promise<Item[]> {
      const items: Item[] = []
      // One after the other: a locked storage asks the user to open it, and the first refusal ends it.
      for (const item of await read()) {
        items.push(await fillSecrets(item))
        const plain = Object.entries(secretsOf(item)).filter(([, value]) => value)
        if (!plain.length) continue
        const left = await putAway(item.id, Object.fromEntries(plain), item)
        await changeOne(item.id, (current) => withSecrets(current, left))
      }
      return items
    },

    async find(id: string): Promise<Item | undefined> {
      const item = (await read()).find((known) => known.id === id)
      return item && fillSecrets(item)
    },

    async add(item: Item): Promise<void> {
      const left = await putAway(item.id, secretsOf(item))
      await change((items) => [...items, withSecrets(item, left)])
    },

    /** Answers it as it then stands in the file; undefined when there is no such record. */
    async update(id: string, patch: RecordPatch<Item>): Promise<Item | undefined> {
      const before = (await read()).find((item) => item.id === id)
      if (!before) return undefined
      const left = await putAway(id, secretsOf(patch), before)
      const names = secretsOf(applyPatch(before, patch))
      for (const name of Object.keys(secretsOf(before))) {
        if (!Object.hasOwn(names, name)) await deleteSecret(nameOf(id, name))
      }
      let changed: Item | undefined
      await changeOne(id, (item) => {
        changed = withSecrets(applyPatch(item, patch), left)
        return changed
      })
      return changed && mend(changed)
    },

    async remove(id: string): Promise<void> {
      const removed = (await read()).filter((item) => item.id === id)
      await change((items) => items.filter((item) => item.id !== id))
      for (const name of removed.flatMap((item) => Object.keys(secretsOf(item)))) {
        // What a locked storage keeps for a record that is gone harms nobody.
        await deleteSecret(nameOf(id, name)).catch((error) =>
          console.error('[Main] A secret of a removed record is left:', error),
        )
      }
    },

    /** The whole list at once, as the file has it: for what no single record decides. */
    change,
  }
}

function applyPatch<Item>(item: Item, patch: RecordPatch<Item>): Item {
  return Object.fromEntries(
    Object.entries({ ...item, ...patch }).filter(([, value]) => value !== null),
  ) as Item
}
