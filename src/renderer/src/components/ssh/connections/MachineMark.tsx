import { Server } from 'lucide-react'
import { MACHINE_TONES, type MachineState } from './machine-state.ts'

/** A machine's icon, with its state as a dot at the corner. */
export const MachineMark = ({ state }: { state: MachineState }) => (
  <span className="machine-mark" data-tone={MACHINE_TONES[state]} data-state={state}>
    <Server aria-hidden />
    {state !== 'offline' && <i />}
  </span>
)
