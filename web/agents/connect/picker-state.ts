import type { ConnectReport, FlowKind } from "./accounts.ts"

export interface Activity {
  kind: FlowKind
  provider: string
  requestId: string
  controller: AbortController
  output: string
  link?: string
  /** The report has shown the sign-in done; how its stream ends no longer matters. */
  confirmed?: boolean
}

export interface PickerState {
  /** The radio buttons' name: two pickers may stand in one form. */
  group: string
  inSettings: boolean
  report?: ConnectReport
  selected: string
  /** The tool whose installation waits for the user's yes. */
  confirming?: string
  browser?: string
  browsers: { id: string; name: string }[]
  isChoosing: boolean
  activity?: Activity
  /** With a provider it stands on that tile, else at the foot. That a report was `unread` ends with the next one. */
  failure?: { provider?: string; install?: boolean; unread?: boolean; message: string }
}
