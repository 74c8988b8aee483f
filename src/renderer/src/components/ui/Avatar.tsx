import { Avatar as Primitive } from 'radix-ui'
import type { CSSProperties } from 'react'
import type { Tone } from './Badge.tsx'
import { classNames } from './class-names.ts'

export interface AvatarProps {
  name: string
  image?: string
  size?: number
  className?: string
}

/** Without "danger": nobody's name is an error. */
const TONES: (Tone | undefined)[] = ['accent', 'success', 'warning', 'info', undefined]

/** The picture, or until there is one the first sign of the name on a ground that always fits the name. */
export function Avatar({ name, image, size = 24, className }: AvatarProps) {
  const [sign = '?'] = name.trim()
  const sum = Array.from(name).reduce((total, letter) => total + (letter.codePointAt(0) ?? 0), 0)
  return (
    <Primitive.Root
      title={name}
      data-tone={TONES[sum % TONES.length]}
      className={classNames('ui-avatar', className)}
      style={{ '--avatar-size': `${size}px` } as CSSProperties}
    >
      {image && <Primitive.Image src={image} alt={name} />}
      <Primitive.Fallback>{sign.toUpperCase()}</Primitive.Fallback>
    </Primitive.Root>
  )
}
