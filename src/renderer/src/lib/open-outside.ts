import { toast } from 'sonner'
import { ipcClient } from '../base/ipc/ipc-client.ts'
import { asFailed } from '../base/ipc/or-failed.ts'
import { texts } from '../locales/texts.ts'

const OUTSIDE = ['http:', 'https:', 'mailto:']

/** Reads an address as the browser would, so that the shown one is the one that opens; undefined when it must not open. */
export function readOutsideAddress(address: string | undefined): string | undefined {
  const url = URL.parse(address ?? '')
  return url && OUTSIDE.includes(url.protocol) ? url.href : undefined
}

/** The notice with the address stays long enough to read and copy it. */
const SHOWN_MS = 30_000

/**
 * Opens an address in the user's own programs, after their click. If that fails, a notice shows the address for copying. An
 * address that must not open is ignored.
 */
export async function openOutside(target: string): Promise<void> {
  const address = readOutsideAddress(target)
  if (!address) return
  const failure = await ipcClient.invoke('ShellService.openUrl', address).catch(asFailed)
  if (!failure) return
  console.error('[Link] The address could not be opened:', failure.error)
  toast.error(texts.t('addressNotOpened', { ns: 'notices' }), {
    id: address,
    description: address,
    duration: SHOWN_MS,
    action: {
      label: texts.t('action.copy'),
      onClick: () =>
        void navigator.clipboard
          .writeText(address)
          .catch(() => toast.error(texts.t('answer.copyFailed', { ns: 'chat' }))),
    },
  })
}
