/** For `vi.waitFor` and its like, whose own limit of one second is too short on a busy machine. */
export const SOON = { timeout: 30_000 }
