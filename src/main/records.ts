/**
 * Records that the user keeps in a JSON file, such as servers and bots. Their keys and passwords stand in the protected
 * storage, and the file tells at most that there are some. A key that somebody writes into the file moves to the storage.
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
   * The secrets in the given fields, each with a name. Empty where the file only has a place for the value; undefined where
   * a record does not even tell whether there is one, and where a patch does not touch it.
   */
  secretsOf(fields: RecordPatch<Item>): Partial<Record<string, string | null>>
  /**
   * The record with these values in the place of its own; an empty one means that the value is elsewhere, or that there is
   * none.
   */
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
      // An entry that is no record costs none of the others, and keeps its place until its user has mended it.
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

  /** Stores the secrets, and answers what the file has in their place. */
  const putAway = async (id: string, secrets: ReturnType<typeof secretsOf>, before?: Item) => {
    const inFile = before ? secretsOf(before) : {}
    const left: Record<string, string> = {}
    for (const [name, value] of Object.entries(secrets)) {
      if (value === undefined) continue
      left[name] = ''
      if (value) {
        const isKept = await writeSecret(nameOf(id, name), value)
        // Without a protected storage, a secret that was in the file already stays there, since it has no other lasting
        // place. One that takes its place lasts until the application quits, as the window says.
        if (!isKept && inFile[name] === value) left[name] = value
      } else if (before) await deleteSecret(nameOf(id, name))
    }
    return left
  }

  return {
    /** The records without their secrets, which only an unlocked storage tells. */
    read,

    async readWithSecrets(): Promise<Item[]> {
      const items: Item[] = []
      // One after the other: a locked storage asks the user to open it, and the first refusal ends the whole list.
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

    /** Answers the record as it then stands in the file; undefined when there is no such record. */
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
        // A secret that a locked storage still keeps after its record was deleted harms nobody.
        await deleteSecret(nameOf(id, name)).catch((error) =>
          console.error('[Main] A secret of a removed record is left:', error),
        )
      }
    },

    /** Changes the whole list as it stands in the file, for what concerns more than one record. */
    change,
  }
}

function applyPatch<Item>(item: Item, patch: RecordPatch<Item>): Item {
  return Object.fromEntries(
    Object.entries({ ...item, ...patch }).filter(([, value]) => value !== null),
  ) as Item
}
