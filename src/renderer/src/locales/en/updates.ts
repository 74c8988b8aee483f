export const enUpdates = {
  available: '🎉 Version {{version}} is available',
  howToStart: 'Click “Update now” to begin.',
  willRestart: 'After the download the application restarts. It asks first when something is still at work.',
  fromSources: 'This copy runs from its sources: fetch them again (git pull), then restart it.',
  updateNow: 'Update now',
  later: 'Remind me later',
  downloading: 'Downloading the update',
  failed: 'The update failed',
  ready: 'Version {{version}} is ready',
  stillWorking:
    'Something is still at work here: an agent, a job, a command, a terminal or a transfer, or a file has unsaved edits. A restart would end it.',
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
