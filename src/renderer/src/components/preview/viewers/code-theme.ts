/** The editor in the colours of the application, which follow the theme by themselves. */
import { HighlightStyle, syntaxHighlighting } from '@codemirror/language'
import { EditorView } from '@codemirror/view'
import { tags as t } from '@lezer/highlight'

/**
 * Names a CSS variable instead of a value: color('ink') gives "var(--color-ink)". The browser
 * looks it up when it draws, so a change of theme reaches an open editor without a new extension.
 * Nothing checks the name, and a misspelt one simply loses its colour.
 */
const color = (name: string) => `var(--color-${name})`

/**
 * Here "&" is the editor's outer element. Its full height makes long texts scroll inside
 * `.cm-scroller`, which needs a parent with a height of its own. The active line is coloured first
 * and cleared again by the more specific rule for an editor without focus. The long selector for
 * the selection repeats the one in CodeMirror's base theme, as a shorter one would lose to it
 * while the editor has the focus.
 */
const editor = EditorView.theme({
  '&': { height: '100%', color: color('ink'), fontSize: '13px' },
  '&.cm-focused': { outline: 'none' },
  '.cm-scroller': { fontFamily: 'var(--font-mono)', lineHeight: '20px' },
  '.cm-content': { padding: '8px 0', caretColor: color('accent-ink') },
  '.cm-line': { padding: '0 14px 0 8px' },
  '.cm-cursor': { borderLeftColor: color('accent-ink'), borderLeftWidth: '2px' },
  '.cm-gutters': { background: color('surface'), color: color('ink-faint'), border: 'none' },
  '.cm-lineNumbers .cm-gutterElement': { padding: '0 8px 0 14px', fontSize: '11px' },
  '.cm-activeLine': { background: color('hover') },
  '&:not(.cm-focused) .cm-activeLine': { background: 'none' },
  '&.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground, .cm-selectionBackground': {
    background: color('accent-soft'),
  },
  '.cm-selectionMatch': { background: color('pressed') },
  '&.cm-focused .cm-matchingBracket': { background: color('pressed') },
  '&.cm-focused .cm-nonmatchingBracket': { background: color('danger-soft') },
  '.cm-searchMatch': { background: color('warning-soft') },
  '.cm-searchMatch-selected': { background: color('warning-soft'), outline: `1px solid ${color('warning')}` },
  '.cm-specialChar': { color: color('danger') },
  '.cm-panels': { background: color('sunken'), color: color('ink') },
  '.cm-panels-top': { borderBottom: `1px solid ${color('line')}` },
})

/** The editor's own panel, with controls as the rest of the window has them. */
const searchPanel = EditorView.theme({
  '.cm-panel.cm-search': {
    display: 'flex',
    flexWrap: 'wrap',
    gap: '6px',
    alignItems: 'center',
    padding: '8px 36px 8px 12px',
    fontFamily: 'var(--font-sans)',
    '& input, & button, & label': { margin: 0, fontSize: 'var(--text-xs)' },
    '& label': { display: 'flex', gap: '4px', alignItems: 'center', color: color('ink-soft') },
    // The fields for finding and replacing take a line each, with their buttons, and the options stand between them.
    '& .cm-textfield': { flex: '0 0 calc(100% - 220px)' },
    '& br': { display: 'none' },
    '& [name=close]': { top: '8px', right: '8px', width: '24px', height: '24px', fontSize: '20px' },
  },
  '.cm-textfield, .cm-button': {
    height: '24px',
    padding: '0 8px',
    border: `1px solid ${color('line-strong')}`,
    borderRadius: 'var(--radius-sm)',
    background: color('surface'),
    color: color('ink'),
  },
  '.cm-textfield': { minWidth: 0 },
  '.cm-button:hover': { background: color('hover') },
})

/**
 * A tag without a rule of its own takes that of its parent, so line comments get the colour of
 * `comment`. The highlighter counts `null`, `atom` and `unit` as keywords, and they must be named
 * here to look like numbers instead. Plain variable names have no rule and keep the ink colour,
 * while those marked as functions get theirs.
 */
const kinds = HighlightStyle.define([
  { tag: t.comment, color: color('code-comment') },
  { tag: [t.keyword, t.heading, t.tagName, t.self, t.modifier], color: color('code-keyword') },
  { tag: [t.string, t.regexp, t.special(t.string), t.monospace], color: color('code-string') },
  { tag: [t.number, t.bool, t.null, t.atom, t.attributeName, t.unit], color: color('code-number') },
  {
    tag: [t.function(t.variableName), t.function(t.propertyName), t.link, t.url],
    color: color('code-function'),
  },
  { tag: [t.typeName, t.className, t.namespace], color: color('code-type') },
  { tag: [t.punctuation, t.operator], color: color('code-punctuation') },
  { tag: t.emphasis, fontStyle: 'italic' },
  { tag: [t.strong, t.heading], fontWeight: '600' },
  { tag: t.strikethrough, textDecoration: 'line-through' },
])

/**
 * CodeMirror takes a nested array as one extension. The highlighting is not registered as a
 * fallback, so it replaces styles that are, such as CodeMirror's default one.
 */
export const codeTheme = [editor, searchPanel, syntaxHighlighting(kinds)]
