import type { OrFailed } from '../answers.ts'

export interface PictureService {
  /**
   * Loads a picture from an address outside, which can carry away what a model has read: call this only when the
   * user has asked for the picture. The answer fits a `Blob`.
   */
  fetchPicture(args: { url: string }): OrFailed<Picture>
}

export interface Picture {
  data: Uint8Array<ArrayBuffer>
  /** Such as "image/png". */
  mediaType: string
}
