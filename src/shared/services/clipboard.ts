import type { Done, Failed } from '../answers.ts'

export interface ClipboardService {
  /** `data` holds a PNG image as base64 text. */
  writeImage(args: { data: string }): Done | Failed
}
