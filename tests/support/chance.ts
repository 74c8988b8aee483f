/** Random choices, which are the same again for the same seed. */
export interface Chance {
  /** From 0 to 1. */
  random(): number
  pick<Item>(items: readonly Item[]): Item
}

export function createChance(seed: number): Chance {
  let last = seed
  const random = () => {
    // `Math.imul` keeps to whole numbers: a product that is rounded as a fraction would soon lead every seed the same way.
    last = (Math.imul(last, 1_103_515_245) + 12_345) & 0x7fffffff
    return last / 2 ** 31
  }
  return { random, pick: (items) => items[Math.floor(random() * items.length)] as (typeof items)[number] }
}
