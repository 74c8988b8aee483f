/** Gives changed texts their language, and the side from which they are read. */
import { directSlide, nameSlideLanguage } from './slide-language.mjs'
import { isFromRight } from './text-language.mjs'
import { directTexts, nameLanguage } from './word-language.mjs'

/**
 * `texts` are those of `listTexts`, `before` what they said. A translation, for which a `language` is named, is turned as a
 * whole where it is read from the other side. Without one, each text keeps its language, and a form stays as it is, whatever
 * is filled in.
 */
export function tellLanguage(office, kind, texts, before, language) {
  const after = texts.map(({ pieces }) => pieces.join(''))
  const wasRight = isFromRight(before.join(' '))
  const isRight = language ? isFromRight(after.join(' ')) : wasRight
  const isTurned = isRight !== wasRight
  // Texts of diagrams are left out, since they don't have Word's own elements.
  const isOwn = ({ part }) => part && !(kind === 'docx' && part.includes('/diagrams/'))
  const changed = texts.filter((text, index) => isOwn(text) && after[index] !== before[index])
  const fromRight = changed.filter(({ pieces }) => isFromRight(pieces.join(''), isRight))
  const parts = [...new Set(texts.filter(isOwn).map(({ part }) => part))]
  if (kind === 'pptx') {
    if (isTurned) for (const part of parts) directSlide(office, part, isRight, true)
    else if (!isRight)
      for (const part of new Set(fromRight.map((text) => text.part))) directSlide(office, part, false)
    if (language) for (const { paragraph } of changed) nameSlideLanguage(paragraph, language)
    return
  }
  const roots = parts.map((part) => office.tree(part))
  // New elements get the prefix "w", which is declared here for files that use another one.
  for (const { attributes, name } of roots)
    attributes['xmlns:w'] ??= attributes[`xmlns:${name.split(':')[0]}`] ?? attributes.xmlns
  // Headers and footers are never turned to the right as a whole, only their texts in such a script. So a letterhead in
  // Latin letters stays where it is.
  if (isTurned) for (const root of roots) directTexts(root, isRight && !/hdr|ftr/.test(root.name))
  else for (const { paragraph } of fromRight) directTexts({ children: [paragraph] }, isRight)
  if (language) for (const { paragraph } of changed) nameLanguage(paragraph, language)
}
