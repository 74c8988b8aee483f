/** Boxes and lists in the forms of older Word versions. They are fields that keep a number and no text. */
import { Refusal } from './command-line.mjs'
import { find, findAll, get, isSwitchedOn } from './xml.mjs'

const BOX = { off: '☐', on: '☒' }

/**
 * What a field of a form shows: a box, or the chosen entry of a list. `field` is its first element; undefined for other
 * fields.
 */
export function readChoice(field) {
  const data = find(field, 'ffData')
  const box = find(data, 'checkBox')
  if (box) return isSwitchedOn(box, find(box, 'checked') ? 'checked' : 'default') ? BOX.on : BOX.off
  const list = find(data, 'ddList')
  return (
    list && (entriesOf(list)[Number(get(find(list, 'result') ?? find(list, 'default'), 'val') ?? 0)] ?? '')
  )
}

export function writeChoice(field, text) {
  const list = find(field, 'ffData', 'ddList')
  const choices = list ? entriesOf(list) : [BOX.off, BOX.on]
  const chosen = choices.indexOf(text.trim())
  if (chosen < 0)
    throw new Refusal(
      `"${text}" cannot be chosen here, only ${choices.map((each) => `"${each}"`).join(', ')}.`,
    )
  const [owner, name] = list ? [list, 'result'] : [find(field, 'ffData', 'checkBox'), 'checked']
  const others = owner.children.filter((child) => child !== find(owner, name))
  const value = { name: `w:${name}`, attributes: { 'w:val': String(chosen) }, children: [] }
  // The choice has to stand before the entries of a list, but after the looks of a box.
  owner.children = list ? [value, ...others] : [...others, value]
}

const entriesOf = (list) => findAll(list, 'listEntry').map((entry) => get(entry, 'val') ?? '')
