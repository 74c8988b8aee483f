/** How much room a text takes, in letters: Chinese signs are twice as wide. */
export const countWidth = (text) => text.length + (text.match(/[\u2e80-\uffef]/g)?.length ?? 0)
