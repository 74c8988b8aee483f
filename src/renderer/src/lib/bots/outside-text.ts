/**
 * Makes the words of strangers fit to stand beside what the application itself says, and failures fit for strangers to read.
 */

/** The tags of the application itself. Models take what stands in them for its own word, and the window hides some of it. */
const OWN_TAG =
  /^<\s*\/?\s*(system[-_\s]?remind|user_rules|project_memory|global_memory|memory_file|skill_context)/i
const LONGEST_TAG = 100

/** Breaks the application's tags in a text that reads as before. Signs that nobody sees may stand within a tag. */
export const withoutOwnTags = (text: string) =>
  text.replace(/</g, (sign, at: number) =>
    OWN_TAG.test(text.slice(at, at + LONGEST_TAG).replace(/\p{Cf}/gu, '')) ? '‹' : sign,
  )

const LONGEST_NAME = 40

/** For names, which people choose themselves. */
export const oneLine = (name: string) =>
  withoutOwnTags(name.replace(/[\s\p{C}]+/gu, ' '))
    .trim()
    .slice(0, LONGEST_NAME)

/**
 * What a service has said stands in brackets at the end. Brackets that belong to the name of a provider, as the presets have
 * them, stay.
 */
const WORDS_OF_SERVICE = / ?[(（](?!(?:套餐|官方|plan|OAuth)[)）]).*[)）]$/s

/**
 * The failure as people of a chat may read it: without the words of the service, which can hold parts of keys, and without
 * anything that looks like an address or a path.
 */
export function tellOutsiders(failure: string): string {
  return failure.replace(WORDS_OF_SERVICE, '').replace(/\S*(?:[\\/]\S|\d\.\d+\.|[\w-]{20})\S*/g, '…')
}

/** Whatever is wrong, the people of a chat can do nothing about it, and they may not speak the owner's language. */
export const CANNOT_ANSWER =
  '⚠️ 模型运行失败，已告知机器人的所有者。\nThe model could not answer; its owner has been told.'
