export { BufferingIcon, FullscreenIcon, PauseIcon, PlayIcon } from "./controls/icons.tsx"
export type { PlayerEvent, PlayerListener } from "./events.ts"
export { Player } from "./player.tsx"
export type { PlayerProps, PlayerRef } from "./props.ts"
