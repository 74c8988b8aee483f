/**
 * Colours code beside the page: a grammar's first use takes up to a second, in which nothing would move.
 * Each grammar is loaded when its language is first seen.
 */
import {
  createHighlighterCore,
  type GrammarState,
  type HighlighterCore,
  type LanguageInput,
} from 'shiki/core'
import { createJavaScriptRegexEngine } from 'shiki/engine/javascript'
import type { WorkerAnswer, WorkerRequest } from '../../../base/watched-worker.ts'
import {
  type HighlightedPart,
  type HighlightRequest,
  splitParts,
  TOKEN_KINDS,
  type TokenLine,
} from './token-lines.ts'

const LANGUAGE_LOADERS: Record<string, LanguageInput> = {
  typescript: () => import('shiki/langs/typescript.mjs'),
  javascript: () => import('shiki/langs/javascript.mjs'),
  python: () => import('shiki/langs/python.mjs'),
  bash: () => import('shiki/langs/bash.mjs'),
  json: () => import('shiki/langs/json.mjs'),
  css: () => import('shiki/langs/css.mjs'),
  scss: () => import('shiki/langs/scss.mjs'),
  less: () => import('shiki/langs/less.mjs'),
  jsx: () => import('shiki/langs/jsx.mjs'),
  tsx: () => import('shiki/langs/tsx.mjs'),
  markdown: () => import('shiki/langs/markdown.mjs'),
  yaml: () => import('shiki/langs/yaml.mjs'),
  rust: () => import('shiki/langs/rust.mjs'),
  go: () => import('shiki/langs/go.mjs'),
  sql: () => import('shiki/langs/sql.mjs'),
  graphql: () => import('shiki/langs/graphql.mjs'),
  c: () => import('shiki/langs/c.mjs'),
  cpp: () => import('shiki/langs/cpp.mjs'),
  java: () => import('shiki/langs/java.mjs'),
  kotlin: () => import('shiki/langs/kotlin.mjs'),
  ruby: () => import('shiki/langs/ruby.mjs'),
  php: () => import('shiki/langs/php.mjs'),
  swift: () => import('shiki/langs/swift.mjs'),
  docker: () => import('shiki/langs/docker.mjs'),
  makefile: () => import('shiki/langs/makefile.mjs'),
  r: () => import('shiki/langs/r.mjs'),
  lua: () => import('shiki/langs/lua.mjs'),
  dart: () => import('shiki/langs/dart.mjs'),
  toml: () => import('shiki/langs/toml.mjs'),
  ini: () => import('shiki/langs/ini.mjs'),
  diff: () => import('shiki/langs/diff.mjs'),
  markup: () => import('shiki/langs/html.mjs'),
}

/** A language's first line takes its time: all of the grammar's patterns are made ready for it. */
const LONGEST_LINE_MS = 10_000

/**
 * The highlighter tells kinds of text apart by their colours alone. So each kind gets a colour that holds its number, and
 * the page shows the colour of its theme instead.
 */
const colorOf = (kind: number) => `#00000${kind}`

const SCOPES: Record<(typeof TOKEN_KINDS)[number], string[]> = {
  comment: ['comment', 'punctuation.definition.comment', 'string.quoted.docstring'],
  keyword: [
    'keyword',
    'keyword.operator.new',
    'keyword.operator.expression',
    'keyword.operator.word',
    'storage',
    'variable.language',
    'entity.name.tag',
    'markup.heading',
    'support.type.property-name.css',
  ],
  string: ['string', 'markup.inline.raw', 'markup.inserted', 'constant.other.symbol', 'string.regexp'],
  number: ['constant', 'entity.other.attribute-name', 'markup.deleted', 'keyword.other.unit'],
  function: ['entity.name.function', 'support.function', 'entity.name.section', 'markup.underline.link'],
  type: [
    'entity.name.type',
    'entity.name.class',
    'support.type',
    'support.class',
    'entity.other.inherited-class',
    'entity.name.namespace',
  ],
  punctuation: ['punctuation', 'keyword.operator', 'meta.brace', 'storage.type.function.arrow'],
}

const theme = {
  name: 'kinds',
  type: 'light' as const,
  fg: colorOf(0),
  bg: '#ffffff',
  settings: TOKEN_KINDS.map((kind, index) => ({
    scope: SCOPES[kind],
    settings: { foreground: colorOf(index + 1) },
  })),
}

let engine: Promise<HighlighterCore> | undefined
const stopped = new Set<number>()
/** Requests are answered one after the other, in the order in which the page asks. */
let work: Promise<void> = Promise.resolve()

addEventListener('message', ({ data }: MessageEvent<WorkerRequest<HighlightRequest>>) => {
  if ('isOver' in data) stopped.add(data.id)
  else work = work.then(() => highlight(data.id, data.request).catch((error) => giveUp(data.id, error)))
})

async function highlight(id: number, { text, language }: HighlightRequest) {
  const load = LANGUAGE_LOADERS[language]
  if (!load || stopped.has(id)) return end(id)
  engine ??= createHighlighterCore({
    themes: [theme],
    langs: [],
    langAlias: { markup: 'html' },
    engine: createJavaScriptRegexEngine(),
  })
  const highlighter = await engine
  // `loadLanguage` remembers what is loaded, and tries again what could not be.
  await highlighter.loadLanguage(load)

  const parts = splitParts(text)
  let grammarState: GrammarState | undefined
  for (const [part, code] of parts.entries()) {
    if (stopped.has(id)) break
    const options = {
      lang: language,
      theme: theme.name,
      tokenizeTimeLimit: LONGEST_LINE_MS,
      ...(grammarState && { grammarState }),
    }
    const tokens = highlighter.codeToTokensBase(code.replace(/\n$/, ''), options)
    grammarState = highlighter.getLastGrammarState(tokens)
    const lines = tokens.map((line) => line.flatMap(({ content, color }) => [content.length, kindOf(color)]))
    answer({ id, answer: { part, lines: lines.map(joinEqual) }, isLast: false })
    // A pause between two parts, in which the page's message can arrive that the code is no longer shown.
    await new Promise((resolve) => setTimeout(resolve))
  }
  end(id)
}

const kindOf = (color = '') => Number(color.at(-1)) || 0

/** Neighbours of one kind become one piece: fewer elements for the page. */
function joinEqual(line: TokenLine): TokenLine {
  const joined: TokenLine = []
  for (let index = 0; index < line.length; index += 2) {
    const [length = 0, kind = 0] = line.slice(index, index + 2)
    const before = joined.length - 2
    if (joined[before + 1] === kind) joined[before] = (joined[before] ?? 0) + length
    else joined.push(length, kind)
  }
  return joined
}

function giveUp(id: number, error: unknown) {
  console.error('[Code] It could not be coloured:', error)
  end(id)
}

function end(id: number) {
  stopped.delete(id)
  answer({ id, isLast: true })
}

function answer(message: WorkerAnswer<HighlightedPart>) {
  postMessage(message)
}
