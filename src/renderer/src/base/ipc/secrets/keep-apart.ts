/**
 * Keys, tokens and passwords of the page's stores live in the system's protected storage and never in a store's
 * file. `secret.ts` has the table of the states in between.
 */
import { produce } from 'immer'
import type { PersistStorage, StateStorage } from 'zustand/middleware'
import { ipcClient } from '../ipc-client.ts'
import { placesOf, type SecretFields } from './places.ts'
import { reportRefusal } from './refusals.ts'
import { canLeaveFile, isSaved, readFromFile, type Secret, toFile } from './secret.ts'

interface KeptApart<State> extends SecretFields<State> {
  /** Makes a valid state, but for its secrets, of what the file holds: people edit it by hand. */
  check?(stored: object): object
  /** Changes a draft of the state as its secrets require, once they have been read. */
  settle?(state: State): void
}

/** What `persist` makes of a store, as far as it matters here. */
interface PersistedStore<State> {
  getState(): State
  setState(patch: Partial<State>): void
  persist: {
    onFinishHydration(listener: () => void): () => void
  }
}

/**
 * Splits a persisted store between its file and the protected storage: give `persist` the `storage`, then
 * `attach` the store. `attach` answers a function that asks again for secrets which could not be read yet.
 */
export function keepSecretsApart<State extends object>(
  file: StateStorage<Promise<void>>,
  fields: KeptApart<State>,
) {
  const secrets = new Map<string, Secret>()
  const saving = new Set<Secret>()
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
        const secret = readFromFile(name, holder[key])
        holder[key] = secret.value
        secrets.set(id, secret)
      }
      loaded = true
      return state && { state, version: envelope?.version }
    },
    setItem(key, { state, version }) {
      // What changes before the file is loaded is not saved: the file's values replace it.
      if (!loaded) return
      noteValues(state)
      const fileState = produce(state, (draft) => {
        for (const { id, holder, key } of placesOf(draft as State, fields)) {
          const secret = secrets.get(id)
          const text = secret && toFile(secret)
          if (text === undefined) delete holder[key]
          else if (text) holder[key] = text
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
      // A place for a secret that appears after the load is new, and the protected storage has nothing for it.
      else secrets.set(id, { name, value, stored: null })
    }
  }

  const saveSecrets = () => [...secrets].map(([id, secret]) => saveSecret(id, secret))

  /** Sends the first change at once, since the page may close; later ones wait, or they could overtake it. */
  async function saveSecret(id: string, secret: Secret) {
    if (saving.has(secret)) return
    saving.add(secret)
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
      saving.delete(secret)
    }
    if (secret.value === undefined) secrets.delete(id)
    else if (canLeaveFile(secret)) {
      secret.left = undefined
      // Writes the file again, now without the secret.
      store?.setState({})
    }
  }

  async function readSecrets() {
    const answers = new Map<Secret, string | null>()
    try {
      // Secrets are read one after the other: a locked storage asks the user to open it, and after the first refusal no more
      // are read.
      for (const secret of secrets.values()) {
        if (secret.stored !== undefined) continue
        answers.set(secret, await ipcClient.invoke('SecretStore.get', secret.name))
      }
    } catch (error) {
      reportRefusal('The protected storage could not be read', error, recall)
    }
    if (!store || !answers.size) return
    // `stored` changes in one step with the store: a known secret that the store lacks counts as deleted by the user.
    for (const [secret, stored] of answers) {
      // The file says that there is one: it may lie in the keyring of another desktop.
      if (stored === null && !secret.left) continue
      // A value that is also left in the file may be in the protected storage only until the application quits. It counts as
      // not stored, since saving it again tells whether it is kept for good.
      secret.stored = stored === secret.left ? null : stored
    }
    const state = produce(store.getState(), (draft) => {
      for (const { id, holder, key } of placesOf(draft as State, fields)) {
        const secret = secrets.get(id)
        if (secret?.stored && (!holder[key] || holder[key] === secret.left)) holder[key] = secret.stored
      }
      fields.settle?.(draft as State)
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

function parseEnvelope(key: string, text: string): { state: object; version?: number } | null {
  try {
    const envelope = JSON.parse(text)
    return typeof envelope?.state === 'object' && envelope.state !== null ? envelope : null
  } catch (error) {
    console.error(`[Storage] ${key} is damaged:`, error)
    return null
  }
}
