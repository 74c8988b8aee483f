/**
 * What takes no room on a screen, or turns the order of its letters around, while a model reads it like any other text.
 * For use within a regular expression with the flag "u". What belongs to an emoji or to a Persian word counts only where
 * there are several in a row.
 */
export const INVISIBLE_CHARACTERS = [
  String.raw`[\u00ad\u034f\u061c\u115f\u1160\u17b4\u17b5\u180b-\u180f\u200b\u200e\u200f\u2028-\u202e\u2060-\u206f]`,
  String.raw`[\u3164\ufeff\uffa0\u{e0000}-\u{e0fff}]`,
  String.raw`[\u200c\u200d]{2,}`,
  String.raw`[\ufe00-\ufe0f]{2,}`,
].join('|')
