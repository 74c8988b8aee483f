/**
 * Follows an update in English from the offer through download and waiting to the restart, with
 * the texts for leaving or reloading the window and for the update check beside it. Entries of
 * `work` are fragments without capital or full stop, because they fill `{{work}}` inside a
 * sentence: `transfer` makes "A restart would end or lose: a transfer." The same placeholder
 * serves `waitsFor` and `reload.description`, so a new fragment must read well in each. The keys
 * of `reason` are failure codes and have to match them exactly; `OUTDATED` needs no `{{error}}`,
 * as its sentence says enough.
 */
export const enUpdates = {
  available: '🎉 Version {{version}} is available',
  howToStart: 'Click “Update now” to begin.',
  willRestart: 'After the download the application restarts. It asks first when something is still at work.',
  fromSources: 'This copy runs from its sources: fetch them again (git pull), then restart it.',
  updateNow: 'Update now',
  later: 'Remind me later',
  downloading: 'Downloading the update',
  failed: 'The update failed',
  /** By the code of a failure; the host's own words say which server, or what is wrong with it. */
  reason: {
    UNREACHABLE:
      'No complete answer came from the server of the releases: check your connection, then try again. ({{error}})',
    UNSAFE: 'What the server offers is not what was published, so nothing was installed. ({{error}})',
    OUTDATED: 'The server no longer offers this version.',
    NOT_STARTED:
      'The set-up could not be started, and everything is as it was. Perhaps a virus scanner has stopped it. ({{error}})',
  },
  ready: 'Version {{version}} is ready',
  stillWorking: 'A restart would end or lose: {{work}}.',
  restartsWhenDone: 'Restarts with version {{version}} when everything is done',
  waitsFor: 'Still waiting for: {{work}}.',
  /** Work that an update waits for, since it would be interrupted or lost. */
  work: {
    agent: 'an agent at work',
    job: 'a scheduled job',
    command: 'a command that runs',
    terminal: 'a connected terminal',
    transfer: 'a transfer',
    skill: 'the installation of a skill',
    translation: 'the texts on the translation page',
    message: 'a message that you are editing',
    file: 'unsaved changes of a file',
    dialog: 'an open dialog',
    typing: 'what you are typing',
  },
  whenDone: 'When it is done',
  restartNow: 'Restart now',
  restarting: 'The application restarts with its new version',
  exit: {
    title: 'Keep Zenthari working?',
    description:
      'The window can wait in the taskbar while agents, jobs and bots go on. Exit ends all of them.',
    keepWorking: 'Keep working',
    exit: 'Exit',
  },
  reload: {
    title: 'Load the window again?',
    description: 'That would end: {{work}}.',
    reload: 'Load again',
  },
  box: {
    check: 'Check for updates',
    latest: 'this is the newest version',
    none: 'there is no information about updates at the moment',
    found: 'v{{version}} is available',
    checkFailed: 'The check for updates failed',
    automatic: 'Check for updates at each start',
    automaticDesc: 'Asks the server of the releases for its newest version. Nothing is installed unasked.',
  },
}
