/** Edits the text of a file. Web pages and Markdown files have it as their second view. */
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
  /** Gives edited states the line ends of the file; undefined until the user has edited the text. */
  follow?: ReturnType<typeof followEdits> | undefined
  access: Compartment
}

/** Marks a change that came from the disk, which must not be reported as the user's edit. */
const fromOutside = Annotation.define<boolean>()

export function CodeEditor(props: ViewerProps) {
  const begin = useLines(props.content)
  return begin && <Editor {...props} begin={begin} />
}

interface EditorProps extends ViewerProps {
  /** The text that the editor begins with. `content` may be newer by now. */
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
    // `asEdited` leaves out byte-order marks. If the user has pasted one, the editor's text still has it, and all places
    // behind it would be wrong.
    const before = known.length === doc.length ? known : doc.toString()
    const changes = findChange(before, asEdited(content))
    current.text = content
    current.follow = undefined
    current.view.dispatch({ changes, annotations: fromOutside.of(true) })
  }, [content])

  // Each click on a link makes a new object, so that clicking the same link again leads to its line again.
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
  // The Tab key indents, and after Escape it leads out of the editor. That Escape must not reach the window, where it would
  // stop an agent at work.
  EditorView.domEventObservers({ keydown: (event) => event.key === 'Escape' && event.stopPropagation() }),
  keymap.of([...defaultKeymap, ...historyKeymap, ...searchKeymap, indentWithTab]),
  // In the window these keys are shortcuts for the conversation, which is not meant while a file is edited.
  keymap.of(
    ['Mod-ArrowUp', 'Mod-ArrowDown', 'Mod-p', 'Mod-d', 'Mod-l'].map((key) => ({ key, run: () => true })),
  ),
  codeTheme,
]

const accessTo = (isReadOnly: boolean) => EditorState.readOnly.of(isReadOnly)

/** File name endings that the editor does not know, each with a language that is like theirs. */
const LIKE: Record<string, string> = { svelte: 'html', mdx: 'markdown' }

/** The editor's list has endings in small letters, and a few whole names such as "Dockerfile". */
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

/**
 * Finds the part in which two texts differ. Only this part is replaced, so that the cursor and the lines on screen stay
 * where they are.
 */
function findChange(before: string, after: string) {
  const { start, end } = findSameEnds(before, after)
  return { from: start, to: before.length - end, insert: after.slice(start, after.length - end) }
}
