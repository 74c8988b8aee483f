/** The address of the SSH agent, the program that holds the user's keys. Undefined where none runs, except on Windows. */
export const findAgentPath = (): string | undefined =>
  process.platform === 'win32' ? '\\\\.\\pipe\\openssh-ssh-agent' : process.env.SSH_AUTH_SOCK
