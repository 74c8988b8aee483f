/** Where the program is reached that holds the user's keys; nothing when none runs. */
export const findAgentPath = (): string | undefined =>
  process.platform === 'win32' ? '\\\\.\\pipe\\openssh-ssh-agent' : process.env.SSH_AUTH_SOCK
