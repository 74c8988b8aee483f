/**
 * How `spawn` starts a program on this system. On Windows npm is a batch file, which only the shell can run. The shell gets
 * one line, since Node warns about separate words; none of those for npm has a blank here.
 */
export const startOf = (command, args) =>
  process.platform === 'win32' && command === 'npm'
    ? { program: [command, ...args].join(' '), words: [], shell: true }
    : { program: command, words: args, shell: false }
