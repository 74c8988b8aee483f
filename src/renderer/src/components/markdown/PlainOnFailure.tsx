import { Component, type ReactNode } from 'react'

/** A text that cannot be drawn as Markdown, because it nests without end for one, is shown as it was written. */
export class PlainOnFailure extends Component<{ text: string; children: ReactNode }, { hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError() {
    return { hasFailed: true }
  }

  override render() {
    return this.state.hasFailed ? <p className="prose-plain">{this.props.text}</p> : this.props.children
  }
}
