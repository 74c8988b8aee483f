import { type ComponentType, useEffect, useState } from 'react'

/** A component whose code may still have to be fetched, by `preload` or when it first shows. Most views take no props. */
export type View<Props extends object = object> = ComponentType<Props> & { preload?(): Promise<void> }

interface Code<Props> {
  view?: ComponentType<Props>
  fetch(): Promise<void>
}

/**
 * A view whose code is fetched when it first shows, or before that by `preload`, and which is drawn as soon as the code
 * is there. Behind React's own `lazy` the place would stay empty for 300 ms each time.
 */
export function loadOnUse<Props extends object>(load: () => Promise<ComponentType<Props>>): View<Props> {
  let loading: Promise<void> | undefined
  const code: Code<Props> = {
    fetch() {
      loading ??= load().then(
        (view) => {
          code.view = view
        },
        (failure) => {
          // The failed attempt is forgotten, so that "Try Again" fetches the code once more.
          loading = undefined
          throw failure
        },
      )
      return loading
    },
  }
  return Object.assign((props: Props) => <Fetched code={code} props={props} />, { preload: code.fetch })
}

function Fetched<Props extends object>({ code, props }: { code: Code<Props>; props: Props }) {
  const [end, setEnd] = useState<{ failure?: unknown }>({})
  useEffect(() => {
    if (code.view) return
    code.fetch().then(
      () => setEnd({}),
      (failure) => setEnd({ failure }),
    )
  }, [code])
  // The error screen around the view catches this.
  if ('failure' in end) throw end.failure
  return code.view && <code.view {...props} />
}
