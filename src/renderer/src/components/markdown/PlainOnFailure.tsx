import { Component, type ReactNode } from 'react'

/** Shows a text as it was written when drawing it as Markdown fails, for example because it is nested too deeply. */
export class PlainOnFailure extends Component<{ text: string; children: ReactNode }, { hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError() {
    return { hasFailed: true }
  }

  override render() {
    return this.state.hasFailed ? <p className="prose-plain">{this.props.text}</p> : this.props.children
  }
}
