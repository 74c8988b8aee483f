/** Shows saved mails, and saves what is attached to them. */
import { createReadStream } from 'node:fs'
import { mkdir, readFile, stat, writeFile } from 'node:fs/promises'
import { extname, join, resolve } from 'node:path'
import { text } from 'node:stream/consumers'
import { openMailbox } from './mailbox.mjs'
import { readMessage } from './message.mjs'
import { readOutlookMessage } from './outlook-message.mjs'
import { Refusal, run } from './shared/command-line.mjs'
import { listBelow } from './shared/list-below.mjs'

const USAGE = `Usage: node read.mjs MAIL.eml or MAIL.msg             one mail
       node read.mjs FOLDER or MAILBOX.mbox           a list of its mails
  [--number 3]            this one of a mailbox
  [--find "WORDS"]        in a list, only those that hold all of these words
  [--since 2026-12-24]    only those of this day and later
  [--text]                the whole mails in place of a list
  [--attachments FOLDER]  saves what is attached`

const MOST = 300

run(
  USAGE,
  {
    names: ['MAIL'],
    options: {
      number: { type: 'string' },
      find: { type: 'string' },
      since: { type: 'string' },
      text: { type: 'boolean' },
      attachments: { type: 'string' },
    },
  },
  async (options, [path]) => {
    const mails = await openMails(path)
    const words = options.find?.toLowerCase().split(/\s+/).filter(Boolean) ?? []
    const since = options.since === undefined ? 0 : Date.parse(`${options.since}T00:00`)
    if (Number.isNaN(since)) throw new Refusal(`"${options.since}" is no day. Write for example 2026-12-24.`)
    const isSought = (mail) => {
      const all = [mail.subject, mail.from, mail.to, mail.text, ...mail.attachments.map(({ name }) => name)]
        .join('\n')
        .toLowerCase()
      return (!since || (mail.date ?? 0) >= since) && words.every((word) => all.includes(word))
    }
    if (options.number && !mails[options.number - 1])
      throw new Refusal(`There are ${mails.length} mails: choose a number from 1.`)
    const chosen = options.number ? [mails[options.number - 1]] : mails
    const read = []
    for (const { name, load } of chosen) {
      const { attachments, ...mail } = await load()
      if (!isSought({ ...mail, attachments })) continue
      if (options.attachments) await saveAttachments(attachments, resolve(options.attachments))
      // Only names and sizes are kept: the attachments of a whole mailbox have no room in memory.
      read.push({ name, ...mail, attached: attachments.map(({ name, bytes }) => [name, bytes.length]) })
    }
    if (!read.length)
      return console.log(`None of the ${mails.length} mails is such a one. Try fewer or other words.`)
    if (options.text) printAll(read)
    else if (read.length === 1 && (chosen.length === 1 || words.length)) print(read[0])
    else printList(read)
  },
)

async function openMails(path) {
  if ((await stat(path)).isDirectory()) {
    // Folders below are read as well, since programs store each folder of a mailbox as one.
    const all = await listBelow(path)
    const names = all.filter((name) => /\.(?:eml|msg)$/i.test(name)).toSorted()
    if (!names.length) throw new Refusal(`There are no .eml or .msg files in ${path}.`)
    return names.map((name) => ({ name, load: async () => parse(name, await readFile(join(path, name))) }))
  }
  // Some mailbox files have no ending in their name, but all begin with "From ".
  if (extname(path).toLowerCase() !== '.mbox' && (await text(createReadStream(path, { end: 4 }))) !== 'From ')
    return [{ name: path, load: async () => parse(path, await readFile(path)) }]
  return (await openMailbox(path)).map((read, index) => ({
    name: `number ${index + 1}`,
    load: async () => readMessage(await read()),
  }))
}

const parse = (name, bytes) =>
  extname(name).toLowerCase() === '.msg' ? readOutlookMessage(bytes) : readMessage(bytes)

/** A date as the user's mail program shows it: near midnight it is another day elsewhere. */
function showDate(date) {
  if (!date) return ''
  const local = new Date(date.getTime() - date.getTimezoneOffset() * 60_000)
  return local.toISOString().slice(0, 16).replace('T', ' ')
}

function print({ subject, from, to, cc, date, text, attached }) {
  const head = {
    Subject: subject,
    From: from,
    To: to,
    Cc: cc,
    Date: showDate(date),
    Attached: attached.map(([name, size]) => `${name} (${Math.ceil(size / 1000)} kB)`).join(', '),
  }
  console.log(
    Object.entries(head)
      .filter(([, value]) => value)
      .map(([name, value]) => `${name}: ${value}`)
      .join('\n'),
  )
  console.log(`\n${text}`)
}

/** The most that is printed at once: no agent can read more. */
const MOST_LETTERS = 100_000

function printAll(mails) {
  const sorted = mails.toSorted((one, other) => (one.date ?? 0) - (other.date ?? 0))
  let length = 0
  for (const [index, mail] of sorted.entries()) {
    length += mail.text.length
    if (index && length > MOST_LETTERS) {
      return console.log(`${sorted.length - index} more mails: ask for later ones with --since.`)
    }
    console.log(`=== ${mail.name} ===`)
    print(mail)
    console.log()
  }
}

function printList(mails) {
  const sorted = mails.toSorted((one, other) => (one.date ?? 0) - (other.date ?? 0))
  console.log('| Mail | Date | From | To | Subject | Attached |\n| --- | --- | --- | --- | --- | --- |')
  for (const { name, date, from, to, subject, attached } of sorted.slice(0, MOST)) {
    const cells = [
      name,
      showDate(date),
      from,
      to.slice(0, 80),
      subject,
      attached.map(([name]) => name).join(', '),
    ]
    console.log(`| ${cells.map((cell) => cell.replace(/\s+/g, ' ').replaceAll('|', '\\|')).join(' | ')} |`)
  }
  if (mails.length > MOST) console.log(`\n${mails.length} mails in all: narrow them down with --find.`)
}

/** The names of attachments come from strangers, and may hold a path. */
async function saveAttachments(attachments, folder) {
  await mkdir(folder, { recursive: true })
  for (const { name, bytes } of attachments) {
    const plain = name.replace(/[\\/:*?"<>|\p{Cc}]/gu, '_').replace(/^[. ]+|[. ]+$/g, '')
    // Agents take a file of this name for their user's own instructions. Many disks tell no capital letters apart.
    const safe = /^agents\.md$/iu.test(plain) ? 'AGENTS (attached).md' : plain
    console.log(`Saved: ${await saveFree(folder, shorten(safe) || 'attachment', bytes)}`)
  }
}

/** Systems take names of 255 bytes, of which a Chinese letter has three. */
const shorten = (name) =>
  Buffer.byteLength(name) > 200 ? name.slice(0, 50) + extname(name).slice(0, 10) : name

async function saveFree(folder, name, bytes) {
  const ending = extname(name)
  for (let number = 1; ; number += 1) {
    const path = join(
      folder,
      number === 1 ? name : `${name.slice(0, name.length - ending.length)} (${number})${ending}`,
    )
    try {
      await writeFile(path, bytes, { flag: 'wx' })
      return path
    } catch (error) {
      if (error.code !== 'EEXIST') throw error
    }
  }
}
