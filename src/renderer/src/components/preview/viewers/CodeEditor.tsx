/** A text as it is, to be read and changed. */
import { defaultKeymap, history, historyKeymap, indentWithTab } from '@codemirror/commands'
import { bracketMatching, indentOnInput, indentUnit, LanguageDescription } from '@codemirror/language'
import { languages } from '@codemirror/language-data'
import { highlightSelectionMatches, search, searchKeymap } from '@codemirror/search'
import { Annotation, Compartment, EditorState, type Extension, type Text } from '@codemirror/state'
import {
  drawSelection,
  EditorView,
  highlightActiveLine,
  highlightSpecialChars,
  keymap,
  lineNumbers,
} from '@codemirror/view'
import { useEffect, useRef } from 'react'
import { findSameEnds } from '../../../base/ipc/text-change.ts'
import { texts } from '../../../locales/texts.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { shortName } from '../file-name.ts'
import { type FileText, isSameText } from '../file-text.ts'
import type { ViewerProps } from '../viewer-props.ts'
import { codeTheme } from './code-theme.ts'
import { graphql } from './graphql.ts'
import { asEdited, followEdits } from './line-ends.ts'
import { searchTexts } from './search-texts.ts'
import { useLines } from './use-lines.ts'

interface OpenEditor {
  view: EditorView
  text: FileText
  /** From the first edit of a text that was put in. */
  follow?: ReturnType<typeof followEdits> | undefined
  access: Compartment
}

/** Marks what the disk has changed: it is no edit, and goes back to nobody. */
const fromOutside = Annotation.define<boolean>()

export function CodeEditor(props: ViewerProps) {
  const begin = useLines(props.content)
  return begin && <Editor {...props} begin={begin} />
}

interface EditorProps extends ViewerProps {
  /** By now there may be a newer text. */
  begin: { text: FileText; lines: Text }
}

function Editor({ filePath, content, onContentChange, begin }: EditorProps) {
  const place = useRef<HTMLDivElement>(null)
  const editor = useRef<OpenEditor>(undefined)
  const latest = useRef(onContentChange)
  latest.current = onContentChange
  const isReadOnly = !onContentChange

  // biome-ignore lint/correctness/useExhaustiveDependencies: the text that follows is put in below
  useEffect(() => {
    if (!place.current) return
    const [language, access] = [new Compartment(), new Compartment()]
    const view = new EditorView({
      parent: place.current,
      state: EditorState.create({
        doc: begin.lines,
        extensions: [
          ...EXTENSIONS,
          searchTexts(),
          language.of([]),
          access.of(accessTo(isReadOnly)),
          EditorView.contentAttributes.of({
            'aria-label': shortName(filePath),
            'aria-description': texts.t('preview.leaveByTab', { ns: 'layout' }),
          }),
          EditorView.updateListener.of(({ docChanged, transactions, state }) => {
            const { current } = editor
            if (!current || !docChanged || transactions.some((step) => step.annotation(fromOutside))) return
            current.follow ??= followEdits(String(current.text))
            current.text = current.follow(state.doc)
            latest.current?.(current.text)
          }),
        ],
      }),
    })
    editor.current = { view, text: begin.text, access }
    loadLanguage(filePath).then(
      (support) => support && view.dispatch({ effects: language.reconfigure(support) }),
      (error) => console.error('[Preview] The text stays without colours:', error),
    )
    return () => {
      editor.current = undefined
      view.destroy()
    }
  }, [filePath])

  useEffect(() => {
    const { current } = editor
    if (!current || isSameText(current.text, content)) return
    const { doc } = current.view.state
    const known = asEdited(current.text)
    // That lacks a byte-order mark which the user has pasted, and all places behind it would be wrong.
    const before = known.length === doc.length ? known : doc.toString()
    const changes = findChange(before, asEdited(content))
    current.text = content
    current.follow = undefined
    current.view.dispatch({ changes, annotations: fromOutside.of(true) })
  }, [content])

  // A new one with each click, also on the link that led here before.
  const opened = useUIStore((state) => state.previewPanelState)
  useEffect(() => {
    const line = Number(opened?.filePath === filePath && /^L(\d+)/.exec(opened.heading ?? '')?.[1])
    const { view } = editor.current ?? {}
    if (!line || !view) return
    const { from } = view.state.doc.line(Math.min(line, view.state.doc.lines))
    view.dispatch({ selection: { anchor: from }, effects: EditorView.scrollIntoView(from, { y: 'center' }) })
  }, [opened, filePath])

  useEffect(() => {
    const { current } = editor
    current?.view.dispatch({ effects: current.access.reconfigure(accessTo(isReadOnly)) })
  }, [isReadOnly])

  return <div ref={place} className="code-editor" />
}

const EXTENSIONS: Extension[] = [
  lineNumbers(),
  highlightSpecialChars(),
  history(),
  drawSelection(),
  EditorState.allowMultipleSelections.of(true),
  EditorState.tabSize.of(2),
  indentUnit.of('  '),
  indentOnInput(),
  bracketMatching(),
  highlightActiveLine(),
  highlightSelectionMatches(),
  search({ top: true }),
  EditorView.lineWrapping,
  // The Tab key indents, and after Escape it leads out. That must not stop an agent at work.
  EditorView.domEventObservers({ keydown: (event) => event.key === 'Escape' && event.stopPropagation() }),
  keymap.of([...defaultKeymap, ...historyKeymap, ...searchKeymap, indentWithTab]),
  // Whoever edits a file does not mean the conversation beside it.
  keymap.of(
    ['Mod-ArrowUp', 'Mod-ArrowDown', 'Mod-p', 'Mod-d', 'Mod-l'].map((key) => ({ key, run: () => true })),
  ),
  codeTheme,
]

const accessTo = (isReadOnly: boolean) => EditorState.readOnly.of(isReadOnly)

/** Endings that the editor does not know, by a language that is like theirs. */
const LIKE: Record<string, string> = { svelte: 'html', mdx: 'markdown' }

/** Its list is of endings in small letters, and of a few whole names such as "Dockerfile". */
async function loadLanguage(filePath: string) {
  const name = shortName(filePath)
  const [, ending = ''] = /\.([^.]+)$/.exec(name.toLowerCase()) ?? []
  if (ending === 'graphql') return graphql
  const found =
    LanguageDescription.matchFilename(languages, name) ??
    LanguageDescription.matchFilename(languages, name.toLowerCase()) ??
    LanguageDescription.matchLanguageName(languages, LIKE[ending] ?? ending, false)
  return found?.load()
}

/** Only what differs, so that the cursor and the lines on screen stay where they are. */
function findChange(before: string, after: string) {
  const { start, end } = findSameEnds(before, after)
  return { from: start, to: before.length - end, insert: after.slice(start, after.length - end) }
}
