import type { ServiceEvents, Services } from '../services.ts'

export type ServiceName = keyof Services

type NamesOf<Table> = {
  [Service in keyof Table & string]: `${Service}.${keyof Table[Service] & string}`
}[keyof Table & string]

/** `FsService.readFile` and its like. */
export type OperationName = NamesOf<Services>
export type EventName = NamesOf<ServiceEvents>

type Operation<Name extends OperationName> =
  Name extends `${infer Service extends keyof Services}.${infer Verb}`
    ? Verb extends keyof Services[Service]
      ? Services[Service][Verb]
      : never
    : never

type Arguments<Call> = Call extends (...args: infer Args) => unknown ? Args : never

/** An operation has one argument at most, so the signal always comes second. */
type WithSignal<Args extends unknown[], Signal extends [AbortSignal?]> = Args extends []
  ? [args?: undefined, ...Signal]
  : [...Args, ...Signal]

/** What the page passes with an operation's name: its argument, and a signal that cancels the request. */
export type Request<Name extends OperationName> = WithSignal<
  Arguments<Operation<Name>>,
  [signal?: AbortSignal]
>
export type Answer<Name extends OperationName> =
  Operation<Name> extends (...args: never) => infer Result ? Result : never

export type Payload<Name extends EventName> =
  Name extends `${infer Service extends keyof ServiceEvents}.${infer Event}`
    ? Event extends keyof ServiceEvents[Service]
      ? ServiceEvents[Service][Event]
      : never
    : never

/**
 * What the host serves under a service's name: the same operations, each free to answer later. The signal aborts when
 * the page cancels its request, or has left and waits for no answer any more.
 */
export type Served<Service extends ServiceName> = {
  [Verb in keyof Services[Service]]: Services[Service][Verb] extends (...args: infer Args) => infer Result
    ? (...request: WithSignal<Args, [signal: AbortSignal]>) => Result | Promise<Result>
    : never
}
