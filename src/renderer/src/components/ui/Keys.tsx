import { nameKeys } from './command-key.ts'

/** Shows a shortcut such as "Ctrl+Shift+P" as its keys. */
export function Keys({ keys }: { keys: string }) {
  return (
    <span className="ui-keys">
      {nameKeys(keys)
        .split(/\+(?=.)/)
        .map((key) => (
          <kbd key={key}>{key}</kbd>
        ))}
    </span>
  )
}
