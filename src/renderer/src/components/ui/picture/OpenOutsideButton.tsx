/*
 * Shows a button that asks the host to open a local file, and tells the user when that fails.
 */
import { ExternalLink } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import { fileFailure } from '../../../locales/file-failure.ts'
import { Button } from '../Button.tsx'

/** Opens a file of this machine in another program. */
export function OpenOutsideButton({ path }: { path: string }) {
  const { t } = useTranslation('controls')
  const open = async () => {
    // Any answer counts as a failure, which `fileFailure` puts into words for the notice; an empty
    // one passes without a message.
    const failure = await ipcClient.invoke('ShellService.openLocalPath', path)
    if (failure) toast.error(t('picture.openFailed'), { description: fileFailure(failure) })
  }
  return (
    <Button size="sm" icon={<ExternalLink aria-hidden />} onClick={() => void open()}>
      {t('picture.openOutside')}
    </Button>
  )
}
