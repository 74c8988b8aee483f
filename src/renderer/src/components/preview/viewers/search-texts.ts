/*
 * Translates the labels and messages of CodeMirror's search panel. The keys have to match the
 * editor's phrases exactly, capitals included: `Replace` and `replace` are two entries. A `$`
 * stands where the editor puts in a number.
 */
import { EditorState } from '@codemirror/state'
import { texts } from '../../../locales/texts.ts'

/** The words of the editor's search panel, which it knows by the English ones. */
export function searchTexts() {
  const t = texts.getFixedT(null, 'layout', 'preview.search')
  return EditorState.phrases.of({
    Find: t('find'),
    next: t('next'),
    previous: t('previous'),
    all: t('all'),
    'match case': t('matchCase'),
    regexp: t('regexp'),
    'by word': t('byWord'),
    Replace: t('replaceWith'),
    replace: t('replace'),
    'replace all': t('replaceAll'),
    close: t('close'),
    'Go to line': t('goToLine'),
    go: t('go'),
    'current match': t('currentMatch'),
    'on line': t('onLine'),
    'replaced match on line $': t('replacedOnLine'),
    'replaced $ matches': t('replacedAll'),
  })
}
