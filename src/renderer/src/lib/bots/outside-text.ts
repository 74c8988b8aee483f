/** What strangers have written, made fit to stand beside what the application itself says; and what they get to read. */

/** Models take what stands in these for the application's own word, and the window hides some of it. */
const OWN_TAG =
  /^<\s*\/?\s*(system[-_\s]?remind|user_rules|project_memory|global_memory|memory_file|skill_context)/i
const LONGEST_TAG = 100

/** The same to read, but no tag. Signs that nobody sees may stand within one. */
export const withoutOwnTags = (text: string) =>
  text.replace(/</g, (sign, at: number) =>
    OWN_TAG.test(text.slice(at, at + LONGEST_TAG).replace(/\p{Cf}/gu, '')) ? '‹' : sign,
  )

const LONGEST_NAME = 40

/** For names, which their owners choose. */
export const oneLine = (name: string) =>
  withoutOwnTags(name.replace(/[\s\p{C}]+/gu, ' '))
    .trim()
    .slice(0, LONGEST_NAME)

/** From the first bracket on, unless it belongs to the name of a provider, as the presets have them. */
const WORDS_OF_SERVICE = / ?[(（](?!(?:套餐|官方|plan|OAuth)[)）]).*[)）]$/s

/** Without the words of the service, which can hold parts of keys, and without anything that looks like an address or a path. */
export function tellOutsiders(failure: string): string {
  return failure.replace(WORDS_OF_SERVICE, '').replace(/\S*(?:[\\/]\S|\d\.\d+\.|[\w-]{20})\S*/g, '…')
}

/** Whatever is wrong, they can do nothing about it, and they may not speak the owner's language. */
export const CANNOT_ANSWER =
  '⚠️ 模型运行失败，已告知机器人的所有者。\nThe model could not answer; its owner has been told.'
