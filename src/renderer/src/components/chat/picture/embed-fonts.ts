import { findFontFile, findLoadedFonts } from '../../../base/loaded-fonts.ts'

/** A picture knows none of the page's fonts and has to bring them along. */
export async function embedLoadedFonts(): Promise<string> {
  return (await Promise.all(findLoadedFonts().map(embed))).join('\n')
}

async function embed(font: CSSFontFaceRule): Promise<string> {
  const { name, address } = findFontFile(font)
  const file = await fetch(address)
  const reader = new FileReader()
  const read = new Promise((resolve, reject) => {
    reader.onload = resolve
    reader.onerror = () => reject(reader.error)
  })
  reader.readAsDataURL(await file.blob())
  await read
  return font.cssText.replace(`url("${name}")`, `url("${reader.result}")`)
}
