import { deflateSync } from 'node:zlib'

/**
 * A PDF file. `pages` says for each page how often it repeats `text`, which is packed twice, so that a small file may hold
 * any amount.
 */
export const writePdf = (text: string | Buffer, pages: number[]) => `%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[${pages.map((_, index) => `${index + 9} 0 R`).join(' ')}]>> endobj
3 0 obj <</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>> endobj
4 0 obj <</Filter[/ASCIIHexDecode/FlateDecode/FlateDecode]>> stream
${deflateSync(deflateSync(text)).toString('hex')}
endstream endobj
${pages.map((times, index) => `${index + 9} 0 obj <</Type/Page/Contents[${'4 0 R '.repeat(times)}]/Resources<</Font<</F 3 0 R>>>>>> endobj`).join('\n')}
trailer <</Root 1 0 R>>`
