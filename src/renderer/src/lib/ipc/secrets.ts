/**
 * Keys, tokens and passwords of the page's stores. They live in the system's protected storage and never in
 * a store's file. That storage may be locked when the page starts, so a secret has three states: present,
 * absent, and not yet read, which is never taken for absent.
 */
import { produce } from 'immer'
import type { PersistStorage, StateStorage } from 'zustand/middleware'
import { ChannelError } from '#shared/channel/client.ts'
import type { SecretName } from '#shared/services/secrets.ts'
import { ipcClient } from './ipc-client.ts'

export interface SecretFields<State> {
  /** The records that hold secrets, each with the name of its owner in the protected storage. */
  owners(state: State): [owner: string, record: object][]
  /** Where a record holds them, such as "apiKey" or "oauth.accessToken". */
  fields: string[]
  /** Makes a state, but for its secrets, of what the file holds; people edit it by hand. */
  check?(stored: object): object
}

/** What `persist` makes of a store, as far as it matters here. */
interface PersistedStore<State> {
  getState(): State
  setState(patch: Partial<State>): void
  persist: {
    onFinishHydration(listener: () => void): () => void
  }
}

interface Secret {
  name: SecretName
  /** Its value in the store; undefined when the store no longer has a place for it. */
  value: string | undefined
  /** Its value in the protected storage, null for none, undefined until that could be read. */
  stored?: string | null
  /** The protected storage keeps it only until the application quits: the system has none of its own. */
  isFleeting?: boolean
  /** What an earlier version left in the file. It stays there until the protected storage has it for good. */
  left?: string
  isSaving?: boolean
}

const refusalListeners = new Set<() => void>()
const refused = new Set<() => unknown>()

/** Hears that the protected storage has not opened: secrets are missing, or new ones last only for this run. */
export function onSecretsRefused(listener: () => void): () => void {
  refusalListeners.add(listener)
  if (refused.size) listener()
  return () => void refusalListeners.delete(listener)
}

/** Asks the protected storage again for whatever it has refused, in every store. */
export function retryRefusedSecrets(): void {
  const attempts = [...refused]
  refused.clear()
  for (const attempt of attempts) attempt()
}

function reportRefusal(message: string, error: unknown, attempt: () => unknown): void {
  console.error(`[Secrets] ${message}:`, error)
  // The window says by itself that it has lost the application.
  if (error instanceof ChannelError && error.code === 'CONNECTION_LOST') return
  refused.add(attempt)
  for (const listener of refusalListeners) listener()
}

/**
 * Splits a persisted store between its file and the protected storage: give `persist` the `storage`, then
 * `attach` the store. `attach` answers a function that asks again for secrets which could not be read yet.
 */
export function keepSecretsApart<State extends object>(
  file: StateStorage<Promise<void>>,
  fields: SecretFields<State>,
) {
  const secrets = new Map<string, Secret>()
  let store: PersistedStore<State> | undefined
  let loaded = false
  let fileText: string | null = null
  let reading: Promise<void> | undefined

  const storage: PersistStorage<State> = {
    async getItem(key) {
      fileText = await file.getItem(key)
      const envelope = fileText === null ? null : parseEnvelope(key, fileText)
      const state = envelope && ((fields.check?.(envelope.state) ?? envelope.state) as State)
      secrets.clear()
      for (const { id, name, holder, key } of state ? placesOf(state, fields) : []) {
        const left = holder[key]
        const value = typeof left === 'string' ? left : ''
        holder[key] = value
        // An empty text in the file stands for "none"; a secret that exists is left out.
        secrets.set(id, { name, value, left: value || undefined, stored: left === '' ? null : undefined })
      }
      loaded = true
      return state && { state, version: envelope?.version }
    },
    setItem(key, { state, version }) {
      // What changes before the file is loaded gives way to the file.
      if (!loaded) return
      noteValues(state)
      const fileState = produce(state, (draft) => {
        for (const { id, holder, key } of placesOf(draft as State, fields)) {
          const secret = secrets.get(id)
          if (secret?.left !== undefined) holder[key] = secret.left
          else if (secret?.value || secret?.stored !== null) delete holder[key]
        }
      })
      saveSecrets()
      const text = JSON.stringify({ state: fileState, version })
      if (text === fileText) return
      fileText = text
      return file.setItem(key, text)
    },
    removeItem: (key) => file.removeItem(key),
  }

  function noteValues(state: State) {
    for (const secret of secrets.values()) secret.value = undefined
    for (const { id, name, holder, key } of placesOf(state, fields)) {
      const value = typeof holder[key] === 'string' ? holder[key] : ''
      const secret = secrets.get(id)
      if (secret) secret.value = value
      // A place that appears after the load is new, and the protected storage has nothing for it.
      else secrets.set(id, { name, value, stored: null })
    }
  }

  const saveSecrets = () => [...secrets].map(([id, secret]) => saveSecret(id, secret))

  /** Sends the first change at once, since the page may close; later ones wait, or they could overtake it. */
  async function saveSecret(id: string, secret: Secret) {
    if (secret.isSaving) return
    secret.isSaving = true
    try {
      while (!isSaved(secret)) {
        const value = secret.value || null
        if (value) secret.isFleeting = !(await ipcClient.invoke('SecretStore.set', { ...secret.name, value }))
        else await ipcClient.invoke('SecretStore.delete', secret.name)
        secret.stored = value
      }
    } catch (error) {
      reportRefusal(`${id} was not saved`, error, saveSecrets)
      return
    } finally {
      secret.isSaving = false
    }
    if (secret.value === undefined) secrets.delete(id)
    else if (secret.left !== undefined && secret.stored !== undefined && !isOnlyInFile(secret)) {
      secret.left = undefined
      // Writes the file again, now without it.
      store?.setState({})
    }
  }

  async function readSecrets() {
    const answers = new Map<Secret, string | null>()
    try {
      // One after the other: a locked storage asks the user to open it, and the first refusal ends it.
      for (const secret of secrets.values()) {
        if (secret.stored !== undefined) continue
        answers.set(secret, await ipcClient.invoke('SecretStore.get', secret.name))
      }
    } catch (error) {
      reportRefusal('The protected storage could not be read', error, recall)
    }
    if (!store || !answers.size) return
    // In one step with the store: a known secret that the store lacks counts as deleted by the user.
    for (const [secret, stored] of answers) {
      // The storage may have what is left in the file for this run only; saving it again tells.
      secret.stored = stored === secret.left ? null : stored
    }
    const state = produce(store.getState(), (draft) => {
      for (const { id, holder, key } of placesOf(draft as State, fields)) {
        const secret = secrets.get(id)
        if (secret?.stored && (!holder[key] || holder[key] === secret.left)) holder[key] = secret.stored
      }
    })
    if (state === store.getState()) saveSecrets()
    else store.setState(state)
  }

  function recall(): Promise<void> {
    reading ??= readSecrets().finally(() => {
      reading = undefined
    })
    return reading
  }

  function attach(persisted: PersistedStore<State>): () => Promise<void> {
    store = persisted
    const loadedFile = new Promise<void>((resolve) => {
      persisted.persist.onFinishHydration(() => recall().then(resolve))
    })
    return () => loadedFile.then(recall)
  }

  return { storage, attach }
}

/**
 * Reads a secret that no persisted store holds. The value that an earlier version left elsewhere moves into
 * the protected storage, unless that has a newer one, or keeps nothing beyond this run.
 */
export async function readSecret(
  name: SecretName,
  earlier: { read(): string | null | Promise<string | null>; remove(): unknown },
): Promise<string | null> {
  const stored = await ipcClient.invoke('SecretStore.get', name)
  const left = await earlier.read()
  if (!left) return stored
  const isKept =
    (stored !== null && stored !== left) ||
    (await ipcClient.invoke('SecretStore.set', { ...name, value: left }))
  if (isKept) await earlier.remove()
  return stored ?? left
}

function isSaved({ value, stored, left }: Secret): boolean {
  if (value === undefined) return stored === null
  // Not read yet: only what the user has entered since may replace it.
  if (stored === undefined) return value === '' || value === left
  return value === (stored ?? '')
}

/** The system has no protected storage, and what the file holds is still what the user wants. */
function isOnlyInFile({ isFleeting, stored, left }: Secret): boolean {
  return isFleeting === true && stored === left
}

interface Place {
  id: string
  name: SecretName
  holder: Record<string, unknown>
  key: string
}

function placesOf<State>(state: State, { owners, fields }: SecretFields<State>): Place[] {
  return owners(state).flatMap(([owner, record]) =>
    fields.flatMap((field) => {
      const path = field.split('.')
      const key = path.pop() ?? field
      let holder: unknown = record
      for (const part of path) holder = (holder as Record<string, unknown> | undefined)?.[part]
      if (typeof holder !== 'object' || holder === null) return []
      return [
        { id: `${owner} ${field}`, name: { owner, field }, holder: holder as Record<string, unknown>, key },
      ]
    }),
  )
}

function parseEnvelope(key: string, text: string): { state: object; version?: number } | null {
  try {
    const envelope = JSON.parse(text)
    return typeof envelope?.state === 'object' && envelope.state !== null ? envelope : null
  } catch (error) {
    console.error(`[Storage] ${key} is damaged:`, error)
    return null
  }
}
