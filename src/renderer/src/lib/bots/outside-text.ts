/** What strangers have written, made fit to stand beside what the application itself says; and what they get to read. */

/** Models take what stands in these for the application's own word, and the window hides some of it. */
const OWN_TAGS = /<(?=\s*\/?\s*(?:system-?remind|user_rules|project_memory|global_memory|memory_file))/gi

/** The same to read, but no tag. */
export const withoutOwnTags = (text: string) => text.replace(OWN_TAGS, '‹')

const LONGEST_NAME = 40

/** For names, which their owners choose. */
export const oneLine = (name: string) =>
  withoutOwnTags(name.replace(/[\s\p{C}]+/gu, ' '))
    .trim()
    .slice(0, LONGEST_NAME)

/** Without the words of the service, which can hold parts of keys, and without anything that looks like an address or a path. */
export function tellOutsiders(failure: string): string {
  return failure.replace(/ \(.*\)$/s, '').replace(/\S*(?:[\\/]\S|\d\.\d+\.|[\w-]{20})\S*/g, '…')
}
