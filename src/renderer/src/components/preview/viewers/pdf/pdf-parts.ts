/** What PDF files rely on without bringing it along: tables for Chinese text, two fonts of signs, decoders. */
const places = import.meta.glob<string>(
  [
    '../../../../../../../node_modules/pdfjs-dist/cmaps/*.bcmap',
    '../../../../../../../node_modules/pdfjs-dist/standard_fonts/Foxit{Symbol,Dingbats}.pfb',
    '../../../../../../../node_modules/pdfjs-dist/wasm/*.wasm',
  ],
  // `no-inline`: small parts would otherwise be written into the page's code.
  { eager: true, query: '?url&no-inline', import: 'default' },
)

const byName = new Map(Object.entries(places).map(([path, address]) => [path.split('/').at(-1), address]))

/** Gives `pdfjs-dist` the part that it asks for by name. */
export class PdfParts {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const address = byName.get(filename)
    if (!address) throw new Error(`There is no ${filename} for PDF files.`)
    const answer = await fetch(address)
    if (!answer.ok) throw new Error(`${filename} could not be loaded.`)
    return new Uint8Array(await answer.arrayBuffer())
  }
}
