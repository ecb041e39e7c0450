import { Component, type ReactNode } from "react"
import { cancelRender } from "../delay/delays.ts"

/** Fails the frame when a component throws. React only hands such errors to a class. */
export class Guard extends Component<{ children: ReactNode }, { failed: boolean }> {
  override state = { failed: false }

  static getDerivedStateFromError() {
    return { failed: true }
  }

  override componentDidCatch(error: unknown) {
    cancelRender(error)
  }

  override render() {
    return this.state.failed ? null : this.props.children
  }
}
