import type { Failed } from '#shared/answers.ts'
import { withNote } from './combine.ts'
import { connectionFailure } from './connection-failure.ts'
import type { preview } from './en/layout/preview.ts'
import { texts } from './texts.ts'

/** The error codes for which there is a text in the user's language. */
const REASONS: Record<string, keyof typeof preview.reason> = {
  ENOENT: 'notThere',
  EACCES: 'notAllowed',
  EPERM: 'notAllowed',
  EROFS: 'notAllowed',
  ENOSPC: 'diskFull',
  EBUSY: 'inUse',
  EFBIG: 'tooMuch',
  ENAMETOOLONG: 'nameTooLong',
  EEXIST: 'taken',
  ENOTEMPTY: 'notEmpty',
  ENOTDIR: 'noFolder',
  EISDIR: 'isFolder',
  NOT_TEXT: 'notText',
  MAY_RUN: 'mayRun',
}

/** Why a file cannot be read or written. */
export function fileFailure(failure: Failed): string {
  const reason = REASONS[failure.code ?? '']
  if (reason) return texts.t(`preview.reason.${reason}`, { ns: 'layout' })
  return connectionFailure(failure) ?? failure.error.replace(/^Error: /, '')
}

/**
 * Why a file that is there cannot be used. What the program itself says stands in brackets, for those who know such files.
 */
export function unreadableFile(failure: Failed): string {
  const reason = fileFailure(failure)
  if (failure.code && REASONS[failure.code]) return reason
  const sentence = texts.t('preview.reason.unreadable', { ns: 'layout' })
  // The host's reader of documents says the same in English, so its words are left out.
  return /^(Error: )?This file is (damaged|not a )/.test(failure.error)
    ? sentence
    : withNote(sentence, reason)
}
