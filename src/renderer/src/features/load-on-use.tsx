import { type ComponentType, useEffect, useState } from 'react'

/** A view that needs nothing from whoever shows it, and whose code may still have to be fetched. */
export type View = ComponentType & { preload?(): Promise<void> }

interface Code {
  view?: ComponentType
  fetch(): Promise<void>
}

/**
 * A view whose code is fetched when it first shows, or before that by `preload`, and which is drawn as soon as the code
 * is there. Behind React's own `lazy` the place would stay empty for 300 ms each time.
 */
export function loadOnUse(load: () => Promise<ComponentType>): View {
  let loading: Promise<void> | undefined
  const code: Code = {
    fetch() {
      loading ??= load().then(
        (view) => {
          code.view = view
        },
        (failure) => {
          // "Try Again" really does.
          loading = undefined
          throw failure
        },
      )
      return loading
    },
  }
  return Object.assign(() => <Fetched code={code} />, { preload: code.fetch })
}

function Fetched({ code }: { code: Code }) {
  const [end, setEnd] = useState<{ failure?: unknown }>({})
  useEffect(() => {
    if (code.view) return
    code.fetch().then(
      () => setEnd({}),
      (failure) => setEnd({ failure }),
    )
  }, [code])
  // For the error screen around the view.
  if ('failure' in end) throw end.failure
  return code.view && <code.view />
}
