/** What a run waits for. How long, or how much longer, stands behind it. */
export const waiting = {
  notes: 'Reading the notes in {{folder}}…',
  server: 'Connecting to {{machine}}…',
  firstWord: 'Waiting for the first word from {{service}}…',
  busyService: '{{service}} is busy. Trying again in',
  lostConnection: 'The connection to {{service}} was lost. Trying again in',
  seconds: '{{count}}s',
  summary: 'Summing up what was said before…',
}
