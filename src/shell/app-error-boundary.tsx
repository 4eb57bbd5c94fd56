/*
 * Renders its children as they are, with no markup added.
 */
import { Component, type ReactNode } from 'react'

export class AppErrorBoundary extends Component<{
  children: ReactNode
  resetKey?: unknown
  source?: string
}> {
  override render() {
    return this.props.children
  }
}
