/**
 * What the search compares: whole words where letters make words, and in Chinese every two characters that stand beside
 * each other, so that it finds any part of a sentence.
 */
export function splitWords(text: string): string[] {
  const words = text.toLowerCase().match(/\p{Script=Han}+|[^\P{L}\p{Script=Han}]+|\p{N}+/gu) ?? []
  return words.flatMap((word) => (/\p{Script=Han}/u.test(word) && word.length > 2 ? pairs(word) : [word]))
}

const pairs = (word: string) => Array.from({ length: word.length - 1 }, (_, at) => word.slice(at, at + 2))
