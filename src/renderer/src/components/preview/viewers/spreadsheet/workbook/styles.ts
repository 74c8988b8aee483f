/** The styles of cells, which a cell names by their place in a list. */
import { attribute, tagsOf, withoutAttribute } from './xml.ts'

const findList = (xml: string, name: string) =>
  new RegExp(`<(?:\\w+:)?${name}[\\s>][\\s\\S]*?</(?:\\w+:)?${name}>`).exec(xml)?.[0] ?? ''

/** How each style shows numbers: a code, or the number of a built-in one. */
export function readFormats(xml: string): (string | number)[] {
  const codes = new Map(
    tagsOf(findList(xml, 'numFmts'), 'numFmt').map((tag) => [
      Number(attribute(tag, 'numFmtId')),
      attribute(tag, 'formatCode') ?? '',
    ]),
  )
  return tagsOf(findList(xml, 'cellXfs'), 'xf').map((tag) => {
    const id = Number(attribute(tag, 'numFmtId') ?? 0)
    return codes.get(id) ?? id
  })
}

export type Styles = ReturnType<typeof createStyles>

/** Adds styles behind those that the workbook has. */
export function createStyles(xml: string) {
  const list = findList(xml, 'cellXfs')
  const styles: string[] = list.match(/<(\w+:)?xf(?=[\s/>])[^>]*?(?:\/>|>[\s\S]*?<\/\1?xf>)/g) ?? []
  const count = styles.length
  const known = new Map<string, number>()
  return {
    /** The same style with a built-in format. */
    withFormat(style: number, format: number): number {
      const key = `${style} ${format}`
      const added = (styles[style] ?? '<xf/>').replace(
        /^(<(?:\w+:)?xf)((?:\s[^>]*?)?)(\/?>)/,
        (_, name, tag, end) =>
          `${name} numFmtId="${format}"${withoutAttribute(withoutAttribute(tag, 'numFmtId'), 'applyNumberFormat')} applyNumberFormat="1"${end}`,
      )
      const place = known.get(key) ?? styles.push(added) - 1
      known.set(key, place)
      return place
    },
    /** The new text of the part; undefined when no style was added. */
    write(): string | undefined {
      if (styles.length === count) return undefined
      const added = styles.slice(count).join('')
      const longer = list
        .replace(/(\scount=")\d+/, `$1${styles.length}`)
        .replace(/<\/(?:\w+:)?cellXfs>$/, (end) => added + end)
      return xml.replace(list, () => longer)
    },
  }
}
