/** Lists the fields of a PDF form and fills them in. */
import { readFile } from 'node:fs/promises'
import { resolve } from 'node:path'
import { drawFields } from './draw-fields.mjs'
import { createLabelReader } from './field-labels.mjs'
import { writePlainly } from './new-pdf.mjs'
import { needOutput, Refusal, readJson, refuseToReplace, run, writeResult } from './shared/command-line.mjs'
import { openPdf } from './shared/pdf-file.mjs'
import {
  PDFCheckBox,
  PDFDocument,
  PDFDropdown,
  PDFName,
  PDFOptionList,
  PDFRadioGroup,
  PDFSignature,
  PDFTextField,
} from './shared/pdf-lib.mjs'

const USAGE = `Usage: node form.mjs FORM.pdf                                      its fields and what stands in them
       node form.mjs FORM.pdf VALUES.json --out "Filled in.pdf"    VALUES.json: { "name of a field": "text", "a box": true }
  [--fonts FOLDER]   where the system has no Chinese letters`

run(
  USAGE,
  { names: ['FORM.pdf'], most: 2, options: { out: { type: 'string' }, fonts: { type: 'string' } } },
  async (options, [path, list]) => {
    const pdf = await open(path)
    const form = pdf.getForm()
    for (const field of form.getFields()) if (isChoice(field)) field.acroField.setFlag(ONE_OF)
    const fields = new Map(
      form.getFields().flatMap((field) => {
        const kind = kindOf(field)
        return kind ? [[field.getName(), { field, kind }]] : []
      }),
    )
    if (!fields.size) {
      throw new Refusal(
        `${path} has no fields to fill in. Write its text anew with create.mjs, or tell the user that it must be filled in by hand.`,
      )
    }
    if (!list) {
      const readLabel = createLabelReader(await openPdf(path))
      const described = [...fields].map(([name, each]) => [
        name,
        describe(each, findLabel(pdf, each, readLabel)),
      ])
      return console.log(JSON.stringify(Object.fromEntries(described), null, 2))
    }
    const out = needOutput(options.out, 'Filled in.pdf')
    refuseToReplace(out, options.replace)
    const strange = []
    for (const [name, value] of Object.entries(await readJson(resolve(list)))) {
      const known = fields.get(name)
      if (!known)
        throw new Refusal(`The form has no field "${name}". Its fields: ${[...fields.keys()].join(', ')}.`)
      fillIn(name, known, value)
      if (typeof value === 'string' && !WESTERN.test(value)) strange.push(known.field)
    }
    form.deleteXFA()
    // With this flag, a form leaves it to other programs to draw what stands in all fields, also in those that were filled
    // in before.
    if (form.acroForm.dict.lookup(NEEDS_DRAWING)?.asBoolean()) {
      for (const { field, kind } of fields.values()) {
        // Boxes are drawn anew, since the form's own ticks may be missing or lack their font.
        if (kind === 'box' || kind === 'one of') field.updateAppearances()
        if (!isText(kind)) continue
        form.markFieldAsDirty(field.ref)
        if (!strange.includes(field) && !WESTERN.test(readValue({ field, kind }))) strange.push(field)
      }
    }
    form.updateFieldAppearances()
    // The flag is removed: with it, programs would draw all fields anew, with fonts that lack letters.
    form.acroForm.dict.delete(NEEDS_DRAWING)
    if (strange.length) await drawFields(pdf, strange, options.fonts)
    await writeResult(out, await pdf.save({ updateFieldAppearances: false }), options.replace)
    console.log(`Written: ${out}`)
    if (
      [...fields.values()].some(({ field, kind }) => kind === 'signature' && field.acroField.dict.has(VALUE))
    )
      console.log('The original is digitally signed. The changed copy is not: tell the user.')
  },
)

const VALUE = PDFName.of('V')
const NEEDS_DRAWING = PDFName.of('NeedAppearances')

/** The letters that every PDF program can draw without a font in the file. */
const WESTERN = /^[\s\x20-\x7e\xa0-\xff€‚ƒ„…†‡ˆ‰Š‹ŒŽ‘’“”•–—˜™š›œžŸ]*$/

async function open(path) {
  try {
    return await load(await readFile(path))
  } catch {
    // Many forms are locked against all changes but those in their fields: they are read from a copy without the lock. A
    // file that needs a password says so here.
    const plain = writePlainly(await openPdf(path))
    return load(plain).catch(() => {
      throw new Refusal(
        `${path} cannot be read as a form: it may be damaged. Ask the user to open it and to save or print it as a new PDF.`,
      )
    })
  }
}

async function load(bytes) {
  const pdf = await PDFDocument.load(bytes, { preserveXFA: true })
  // Reading the fields fails where the file's list of contents is missing or damaged: `open` then takes a plain copy.
  pdf.getForm().getFields()
  return pdf
}

const KINDS = [
  [PDFTextField, 'text'],
  [PDFDropdown, 'choice'],
  [PDFOptionList, 'choice'],
  [PDFRadioGroup, 'one of'],
  [PDFCheckBox, 'box'],
  [PDFSignature, 'signature'],
]
/** Undefined for a button, which holds no value. */
const kindOf = (field) => KINDS.find(([type]) => field instanceof type)?.[1]

const isText = (kind) => kind === 'text' || kind === 'choice'

const ONE_OF = 1 << 15
/** Boxes that share a name and mean different things, such as yes and no: only one of them is ticked at a time. */
const isChoice = (field) =>
  field instanceof PDFCheckBox &&
  new Set(field.acroField.getWidgets().map((place) => place.getOnValue())).size > 1

function readValue({ field, kind }) {
  if (kind === 'text') return field.getText() ?? ''
  if (kind === 'box') return field.isChecked()
  if (kind === 'signature') return ''
  const selected = field.getSelected()
  return Array.isArray(selected) ? selected.join(', ') : (selected ?? '')
}

function findLabel(pdf, { field, kind }, readLabel) {
  const [place] = field.acroField.getWidgets()
  if (!place) return ''
  const isHere = (page) => {
    const notes = page.node.Annots()
    return notes?.asArray().some((each) => pdf.context.lookup(each) === place.dict)
  }
  return readLabel(
    pdf.getPages().findIndex(isHere),
    place.getRectangle(),
    kind === 'box' || kind === 'one of',
  )
}

function describe({ field, kind }, label) {
  const hint = field.acroField.dict.lookup(PDFName.of('TU'))?.decodeText?.()
  const most = kind === 'text' ? field.getMaxLength() : undefined
  return {
    kind,
    value: readValue({ field, kind }),
    ...(field.getOptions && { choices: field.getOptions() }),
    ...(most && { most }),
    ...(hint && { hint }),
    ...(label && { beside: label }),
  }
}

function fillIn(name, { field, kind }, value) {
  if (kind === 'signature') throw new Refusal(`"${name}" is a signature: only the user can give it.`)
  if (kind === 'box') {
    if (typeof value !== 'boolean') throw new Refusal(`"${name}" can be true or false.`)
    return value ? field.check() : field.uncheck()
  }
  const text = String(value ?? '')
  if (kind === 'text') {
    const most = field.getMaxLength()
    if (most && text.length > most)
      throw new Refusal(`"${name}" takes ${most} letters, and not ${text.length}.`)
    // Some programs write a limit of 0 for a text of any length.
    if (most === 0) field.removeMaxLength()
    field.setText(text)
    return setSize(field, text)
  }
  if (!text) return field.clear()
  const choices = field.getOptions()
  if (!choices.includes(text) && !field.isEditable?.())
    throw new Refusal(`"${name}" can be one of: ${choices.join(', ')}.`)
  field.select(text)
}

const USUAL_SIZE = 12

/**
 * Sets the size of a field's letters. Where it is left open, they fill the field, and those of a short remark would be huge.
 */
function setSize(field, text) {
  const usual = field.doc.getForm().acroForm.dict.lookup(PDFName.of('DA'))?.decodeText()
  const looks = field.acroField.getDefaultAppearance() || usual || '/Helv 0 Tf 0 g'
  const { width = 0, height = 0 } = field.acroField.getWidgets()[0]?.getRectangle() ?? {}
  const lines = text.split('\n').map((line) => Math.ceil((line.length * USUAL_SIZE * 0.6 + 1) / width))
  const hasRoom = lines.reduce((sum, count) => sum + count) * USUAL_SIZE * 1.3 < height
  const change = (_, font, size) =>
    `/${font || 'Helv'} ${Number(size) || (field.isMultiline() && hasRoom ? USUAL_SIZE : 0)} Tf`
  field.acroField.setDefaultAppearance(looks.replace(/\/(\S*)\s+([\d.]+)\s+Tf/, change))
}
