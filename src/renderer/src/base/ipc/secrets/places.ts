/** Where the records of a store hold their secrets. */
import type { SecretName } from '#shared/services/secrets.ts'

export interface SecretFields<State> {
  /** The records that hold secrets, each with the name of its owner in the protected storage. */
  owners(state: State): [owner: string, record: object][]
  /** Where a record holds them, such as "apiKey" or "oauth.accessToken". */
  fields: string[]
}

export interface Place {
  id: string
  name: SecretName
  holder: Record<string, unknown>
  key: string
}

export function placesOf<State>(state: State, { owners, fields }: SecretFields<State>): Place[] {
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
