/**
 * How many answers to chats are written at once. One person gets few of the places, in however many chats he writes: there is
 * room for the others, whatever he has the agents do.
 */

const MOST_AT_ONCE = 10
const MOST_FOR_ONE = 3

interface Waiting {
  /** The people who have asked in this chat by now. */
  findPeople(): string[]
  begin(person: string): void
}

/** For each place, the person who has it. */
const taken: string[] = []
/** The chats that wait for a place, the first one first. */
const waiting: Waiting[] = []

const hasRoom = (person: string) => taken.filter((other) => other === person).length < MOST_FOR_ONE

/** Called with each free place, and when somebody else has asked in a chat that waits: it may be his turn already. */
export function givePlaces(): void {
  for (const chat of [...waiting]) {
    if (taken.length === MOST_AT_ONCE) return
    const person = chat.findPeople().find(hasRoom)
    if (person === undefined) continue
    waiting.splice(waiting.indexOf(chat), 1)
    taken.push(person)
    chat.begin(person)
  }
}

export async function inPlace(findPeople: () => string[], answer: () => Promise<void>): Promise<void> {
  const person = await new Promise<string>((begin) => {
    waiting.push({ findPeople, begin })
    givePlaces()
  })
  try {
    await answer()
  } finally {
    taken.splice(taken.indexOf(person), 1)
    givePlaces()
  }
}
