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

export type Arguments<Name extends OperationName> =
  Operation<Name> extends (...args: infer Args) => unknown ? Args : never
export type Answer<Name extends OperationName> =
  Operation<Name> extends (...args: never) => infer Result ? Result : never

export type Payload<Name extends EventName> =
  Name extends `${infer Service extends keyof ServiceEvents}.${infer Event}`
    ? Event extends keyof ServiceEvents[Service]
      ? ServiceEvents[Service][Event]
      : never
    : never

/** What the host serves under a service's name: the same operations, each free to answer later. */
export type Served<Service extends ServiceName> = {
  [Verb in keyof Services[Service]]: Services[Service][Verb] extends (...args: infer Args) => infer Result
    ? (...args: Args) => Result | Promise<Result>
    : never
}
