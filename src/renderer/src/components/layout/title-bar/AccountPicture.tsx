import { CircleUserRound } from 'lucide-react'
import { useOutsidePicture } from '../../../hooks/use-outside-picture.ts'

const SIZES = {
  small: { picture: 'size-7', sign: 'size-4' },
  large: { picture: 'size-14', sign: 'size-8' },
}

/** The picture that the account service names for the user, or a sign in its place. */
export function AccountPicture({ address, size }: { address: string | undefined; size: keyof typeof SIZES }) {
  const { source } = useOutsidePicture(address)
  if (source) return <img src={source} alt="" className={`${SIZES[size].picture} object-cover`} />
  return <CircleUserRound aria-hidden className={SIZES[size].sign} />
}
