/**
 * Draws what stands in fields whose own fonts lack its letters, such as Ł or Chinese: many programs would leave these out. A
 * browser finds fonts for all of them and takes them into the file.
 */
import { withBrowser } from './shared/browser.mjs'

/**
 * The browser can't print on paper as small as a field, so the drawing is this much larger. Programs shrink it to the field
 * when they show it.
 */
const SCALE = 4

export async function drawFields(pdf, fields, fonts) {
  await withBrowser(async (page) => {
    for (const field of fields) {
      for (const place of field.acroField.getWidgets()) {
        const { width, height } = place.getRectangle()
        await page.showPage(writePage(field, place, width * SCALE, height * SCALE), '.', fonts)
        const { data } = await page.ask('Page.printToPDF', {
          paperWidth: (width * SCALE) / 72,
          paperHeight: (height * SCALE) / 72,
          ...{ marginTop: 0, marginBottom: 0, marginLeft: 0, marginRight: 0 },
          printBackground: true,
        })
        const [drawn] = await pdf.embedPdf(Buffer.from(data, 'base64'))
        place.setNormalAppearance(drawn.ref)
      }
    }
  })
}

const ESCAPES = { '&': '&amp;', '<': '&lt;' }

function writePage(field, place, width, height) {
  const looks = place.getAppearanceCharacteristics()
  const paint = (parts) => {
    if (parts?.length === 1) return `rgb(${Array(3).fill(parts[0] * 255)})`
    return parts?.length === 3 ? `rgb(${parts.map((part) => part * 255)})` : 'transparent'
  }
  const isTall = field.isMultiline?.() ?? false
  const wanted = Number(/([\d.]+)\s+Tf/.exec(field.acroField.getDefaultAppearance() ?? '')?.[1]) * SCALE
  const size = wanted || Math.min(12 * SCALE, height * 0.62)
  const side = ['left', 'center', 'right'][field.getAlignment?.() ?? 0]
  const text = (field.getText?.() ?? field.getSelected().join(', ')).replace(/[&<]/g, (sign) => ESCAPES[sign])
  return `<!doctype html><meta charset="utf-8"><style>
    body { margin: 0; box-sizing: border-box; width: ${width}pt; height: ${height - 1}pt; padding: 0 ${2 * SCALE}pt; overflow: hidden;
      display: flex; align-items: ${isTall ? 'start' : 'center'}; font: ${size}pt/1.15 Helvetica, Arial, sans-serif;
      border: ${SCALE}pt solid ${paint(looks?.getBorderColor())}; background: ${paint(looks?.getBackgroundColor())} }
    div { flex: 1; text-align: ${side}; white-space: ${isTall ? 'pre-wrap' : 'pre'} }</style><div>${text}</div>`
}
