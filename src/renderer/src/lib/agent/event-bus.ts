export interface EventBus<Event> {
  /** Answers the function that ends the subscription. */
  on(listener: (event: Event) => void): () => void
  /** Calls every listener before it returns, in the order in which they came. */
  emit(event: Event): void
}

export function createEventBus<Event>(): EventBus<Event> {
  const listeners = new Set<(event: Event) => void>()
  return {
    on(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    emit(event) {
      for (const listener of listeners) listener(event)
    },
  }
}
