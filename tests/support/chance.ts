/** Whatever comes to mind, and the same again for the same seed. */
export interface Chance {
  /** From 0 to 1. */
  random(): number
  pick<Item>(items: readonly Item[]): Item
}

export function createChance(seed: number): Chance {
  let last = seed
  const random = () => {
    last = (last * 1_103_515_245 + 12_345) % 2 ** 31
    return last / 2 ** 31
  }
  return { random, pick: (items) => items[Math.floor(random() * items.length)] as (typeof items)[number] }
}
