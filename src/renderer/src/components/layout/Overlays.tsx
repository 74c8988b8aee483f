/*
 * Mounts each entry of `overlays` once, in the order listed there.
 */
import { overlays } from '../../features/overlays.ts'

export function Overlays() {
  return overlays.map(({ id, component: Overlay }) => <Overlay key={id} />)
}
