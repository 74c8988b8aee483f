/** Lists the fields of a PDF form and fills them in. */
import { resolve } from 'node:path'
import { writeObjects } from './new-pdf.mjs'
import { nameOf, openPdf } from './pdf-file.mjs'
import { needOutput, Refusal, readJson, refuseToReplace, run, writeResult } from './shared/command-line.mjs'
import { Name, Ref, readWords, Stream, writeWords } from './syntax.mjs'

const USAGE = `Usage: node form.mjs FORM.pdf                                      its fields and what stands in them
       node form.mjs FORM.pdf VALUES.json --out "Filled in.pdf"    VALUES.json: { "name of a field": "text", "a box": true }`

run(USAGE, { names: ['FORM.pdf'], options: { out: { type: 'string' } } }, async (options, [path, list]) => {
  const pdf = await openPdf(path)
  const fields = listFields(pdf)
  if (!fields.length) {
    throw new Refusal(
      `${path} has no fields to fill in. Write its text anew with create.mjs, or tell the user that it must be filled in by hand.`,
    )
  }
  if (!list)
    return console.log(
      JSON.stringify(Object.fromEntries(fields.map((field) => [field.name, describe(field)])), null, 2),
    )
  const out = needOutput(options.out, 'Filled in.pdf')
  refuseToReplace(out, options.replace)
  const values = await readJson(resolve(list))
  for (const [name, value] of Object.entries(values)) {
    const field = fields.find((each) => each.name === name)
    if (!field)
      throw new Refusal(
        `The form has no field "${name}". Its fields: ${fields.map((each) => each.name).join(', ')}.`,
      )
    fillIn(pdf, field, value)
  }
  const form = pdf.get(pdf.root.get('AcroForm'))
  // Whoever shows the file draws the new texts, with the fonts of the form.
  form.set('NeedAppearances', true)
  form.delete('XFA')
  const all = pdf.numbers().map((number) => [number, pdf.get(new Ref(number, 0))])
  // What packed the other objects is not needed once they stand by themselves.
  const kept = all.filter(
    ([, value]) => value !== null && !['ObjStm', 'XRef'].includes(nameOf(value.dict?.get?.('Type'))),
  )
  for (const [, value] of kept) if (value instanceof Stream) value.dict.set('Length', value.bytes.length)
  const root = kept.find(([, value]) => value === pdf.root)[0]
  await writeResult(out, writeObjects(kept, new Ref(root, 0)), options.replace)
  console.log(`Written: ${out}`)
})

const KINDS = { Tx: 'text', Ch: 'choice', Btn: 'box', Sig: 'signature' }

function listFields({ get, root }) {
  const form = get(root.get('AcroForm'))
  const fields = []
  const walk = (ref, before, inherited) => {
    const dict = get(ref)
    if (!(dict instanceof Map)) return
    const label = readWords(get(dict.get('T')))
    const name = [before, label].filter(Boolean).join('.')
    const own = {
      type: nameOf(get(dict.get('FT'))) ?? inherited.type,
      flags: get(dict.get('Ff')) ?? inherited.flags ?? 0,
    }
    const kids = (get(dict.get('Kids')) ?? []).map(get)
    // Parts without a name are places where the same field is shown.
    if (kids.some((kid) => kid?.has('T'))) for (const kid of get(dict.get('Kids'))) walk(kid, name, own)
    else if (KINDS[own.type] && !(own.type === 'Btn' && own.flags & 65_536)) {
      const options = (get(dict.get('Opt')) ?? []).map((each) =>
        Array.isArray(get(each)) ? get(each).map(get).map(readWords) : [readWords(get(each))],
      )
      fields.push({
        name,
        dict,
        kind: KINDS[own.type],
        shown: kids.length ? kids : [dict],
        options,
        value: get(dict.get('V')),
        hint: readWords(get(dict.get('TU'))),
      })
    }
  }
  if (form instanceof Map) for (const ref of get(form.get('Fields')) ?? []) walk(ref, '', {})
  for (const field of fields)
    if (field.kind === 'box') field.states = field.shown.flatMap((place) => statesOf(get, place))
  return fields
}

/** What a box can be, besides off. */
function statesOf(get, place) {
  const looks = get(get(place.get('AP'))?.get('N'))
  return looks instanceof Map ? [...looks.keys()].filter((state) => state !== 'Off') : []
}

function describe({ kind, options, states, value, hint }) {
  const content = value instanceof Name ? value.value : readWords(value)
  const choices =
    kind === 'choice'
      ? options.map((option) => option.at(-1))
      : new Set(states).size > 1
        ? [...new Set(states)]
        : undefined
  return { kind, value: content, ...(choices && { choices }), ...(hint && { hint }) }
}

function fillIn({ get }, field, value) {
  if (field.kind === 'signature')
    throw new Refusal(`"${field.name}" is a signature: only the user can give it.`)
  if (field.kind === 'box') {
    const state = value === true ? field.states[0] : value === false || value === '' ? 'Off' : String(value)
    if (state !== 'Off' && !field.states.includes(state)) {
      throw new Refusal(
        `"${field.name}" can be true, false${field.states.length > 1 ? `, or one of: ${field.states.join(', ')}` : ''}.`,
      )
    }
    field.dict.set('V', new Name(state))
    for (const place of field.shown)
      place.set('AS', new Name(statesOf(get, place).includes(state) ? state : 'Off'))
    return
  }
  const option = field.options.find((each) => each.includes(String(value)))
  if (field.kind === 'choice' && field.options.length && !option) {
    throw new Refusal(
      `"${field.name}" can be one of: ${field.options.map((each) => each.at(-1)).join(', ')}.`,
    )
  }
  field.dict.set('V', writeWords(option ? option[0] : String(value ?? '')))
  field.dict.delete('RV')
  // The old look shows the old text.
  for (const place of field.shown) place.delete('AP')
}
