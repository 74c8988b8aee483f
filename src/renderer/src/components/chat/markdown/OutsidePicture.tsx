/*
 * Offers a picture from elsewhere as a button naming its host, and fetches it only on a click. The
 * fetch runs over IPC, and the bytes that come back are shown through a blob URL, so the `img`
 * element never requests the outside address itself.
 */
import { ImageDown, ImageIcon } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { ipcClient } from '../../../lib/ipc/ipc-client.ts'
import { Button } from '../../ui/Button.tsx'

/**
 * An error leads back to the button with the message beside it, so another click tries again.
 */
type State = 'offered' | 'loading' | { address: string } | { error: string }

/** Not loaded by itself: the address of a picture alone can carry away what the model has read. */
export function OutsidePicture({ address, name }: { address: string; name: string }) {
  const { t } = useTranslation('chat')
  const [state, setState] = useState<State>('offered')
  const shown = typeof state === 'object' && 'address' in state ? state.address : undefined
  // A blob URL holds its data until it is revoked. The cleanup does so when the address changes or
  // the component goes.
  useEffect(() => {
    if (shown) return () => URL.revokeObjectURL(shown)
  }, [shown])

  const load = async () => {
    setState('loading')
    try {
      const picture = await ipcClient.invoke('PictureService.fetchPicture', { url: address })
      // Failures arrive in two ways: as an `error` in the reply, or as a rejected call, caught
      // below.
      if (picture.error !== undefined) setState({ error: picture.error })
      else setState({ address: URL.createObjectURL(new Blob([picture.data], { type: picture.mediaType })) })
    } catch (error) {
      setState({ error: error instanceof Error ? error.message : String(error) })
    }
  }
  if (shown) return <img src={shown} alt={name} title={address} draggable={false} />
  return (
    <span className="prose-picture">
      <ImageIcon aria-hidden />
      {name}
      <Button
        size="sm"
        icon={<ImageDown aria-hidden />}
        title={address}
        busy={state === 'loading'}
        onClick={() => void load()}
      >
        {t('answer.loadPicture', { host: new URL(address).host })}
      </Button>
      {typeof state === 'object' && 'error' in state && (
        <span role="alert" className="text-danger">
          {t('answer.pictureFailed', state)}
        </span>
      )}
    </span>
  )
}
