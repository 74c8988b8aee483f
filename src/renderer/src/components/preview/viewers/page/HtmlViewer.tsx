import { useTranslation } from 'react-i18next'
import { OWN_WINDOW } from '#shared/services/main-window.ts'
import { ErrorState } from '../../../ui/EmptyState.tsx'
import type { ViewerProps } from '../../viewer-props.ts'
import { CodeEditor } from '../code-editor.ts'
import { guardFocus } from './guard-focus.ts'
import { LinkNotice } from './LinkNotice.tsx'
import { MissingFiles } from './MissingFiles.tsx'
import { QuestionForm } from './QuestionForm.tsx'
import { ScriptNotice } from './ScriptNotice.tsx'
import { usePage } from './use-page.ts'
import './page.css'

/**
 * Shows a web page with the user's edits, saved or not. Its scripts run on a site that reaches neither the application nor
 * the network.
 */
export function HtmlViewer(props: ViewerProps) {
  return props.viewMode === 'code' ? <CodeEditor {...props} /> : <Page {...props} />
}

/**
 * The page's questions and links stand above it, and hold up nothing else in the window. In an ordinary browser, a script
 * could take what is typed beside the page, so there it runs only in a tab of its own.
 */
function Page(file: ViewerProps) {
  const { t } = useTranslation('layout')
  const { address, error, loads, missing, notLoaded, loadMissing, question, answer, link, forgetLink } =
    usePage(file)
  if (error) return <ErrorState title={t('preview.readFailed')} description={error} />
  if (!address) return null
  const isGuarded = OWN_WINDOW in globalThis
  return (
    <div className="page-view">
      {!isGuarded && <ScriptNotice address={address} />}
      {missing.length > 0 && <MissingFiles files={missing} error={notLoaded} load={loadMissing} />}
      {link && <LinkNotice address={link} onClose={forgetLink} />}
      {question && <QuestionForm {...question} onAnswer={answer} />}
      <iframe
        key={`${address} ${loads}`}
        ref={guardFocus}
        title="HTML Preview"
        className="preview-frame"
        sandbox={isGuarded ? 'allow-scripts allow-forms' : 'allow-forms'}
        allow="focus-without-user-activation 'none'"
        src={address}
      />
    </div>
  )
}
