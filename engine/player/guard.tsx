import { Component, type ReactNode, useEffect } from "react"

type GuardProps = { children: ReactNode; onError: (error: Error) => void; attempt: unknown }
type GuardState = { error?: Error; picture?: ReactNode; attempt?: unknown }

/** Keeps the player alive when a component of the film fails; a changed film or another place is tried anew. */
export class Guard extends Component<GuardProps, GuardState> {
  override state: GuardState = {}

  static getDerivedStateFromError(error: unknown): GuardState {
    return { error: error instanceof Error ? error : Error(String(error)) }
  }

  static getDerivedStateFromProps({ children, attempt }: GuardProps, state: GuardState): GuardState | null {
    if (state.picture === children && state.attempt === attempt) return null
    return { error: undefined, picture: children, attempt }
  }

  override render() {
    const { error } = this.state
    return error ? <Failure error={error} onError={this.props.onError} /> : this.props.children
  }
}

function Failure({ error, onError }: { error: Error; onError: (error: Error) => void }) {
  useEffect(() => {
    // Whoever mounts the player listens a moment after its first picture.
    const timer = setTimeout(() => onError(error))
    return () => clearTimeout(timer)
  }, [error, onError])
  return (
    <div className="sorvane-player-failure" role="alert">
      {error.message}
    </div>
  )
}
