/** The few requests that we need of a package without types. */
declare module 'x11' {
  type Answer<Value> = (error: Error | null, value: Value) => void

  export interface XClient {
    InternAtom(onlyIfExists: boolean, name: string, answer: Answer<number>): void
    GetProperty(
      remove: 0 | 1,
      window: number,
      property: number,
      type: number,
      offset: number,
      length: number,
      answer: Answer<{ data: Buffer }>,
    ): void
    MapWindow(window: number): void
    UnmapWindow(window: number): void
    SendEvent(window: number, propagate: 0 | 1, eventMask: number, event: { name: string }): void
    /** Answers when the server has carried out every request before it. */
    sync(): Promise<void>
    terminate(): void
    on(event: 'error', listener: (error: Error) => void): void
  }

  const x11: {
    createClient(answer: Answer<{ screen: { root: number }[] } | undefined>): XClient
    eventMask: { SubstructureNotify: number; SubstructureRedirect: number }
  }
  export default x11
}
