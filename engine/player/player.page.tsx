// The page that player.test.ts drives.
import { useEffect, useState } from "react"
import { createRoot } from "react-dom/client"
import { useCurrentFrame } from "../timeline/frame/use-current-frame.ts"
import { Audio } from "../timeline/media/audio.tsx"
import { Video } from "../timeline/media/video.tsx"
import { AbsoluteFill } from "../timeline/picture/absolute-fill.tsx"
import { Player, type PlayerProps, type PlayerRef } from "./index.ts"

declare global {
  interface Window {
    player: PlayerRef
    change(props: Partial<PlayerProps>): void
    mounts: number
    /** The frames as the film's component drew them. */
    drawn: number[]
    told: string[]
    /** Whether the film went past frame 15 by itself while its sound was refused. */
    silentStart?: boolean
  }
}

function Film({ title, fails, clip }: { title: string; fails?: boolean; clip?: string }) {
  const frame = useCurrentFrame()
  // Goes up with each mount, so a changed film that keeps its component leaves it at 1.
  useEffect(() => void window.mounts++, [])
  // Drawing again at the same frame, as for a new title, adds no entry.
  useEffect(() => void window.drawn.push(frame), [frame])
  if (fails) throw Error("a broken film")
  return (
    <AbsoluteFill style={{ background: "#e8edf4", fontSize: 120 }}>
      <p>{title}</p>
      <p id="frame">{frame}</p>
      <Audio src="/sound.wav" />
      {clip && <Video src={clip} />}
    </AbsoluteFill>
  )
}

function Page() {
  const [props, setProps] = useState<Partial<PlayerProps>>({ inputProps: { title: "Tides" } })
  // Changes add up over earlier ones, but inputProps is replaced as a whole, so a title has to be
  // given again with a clip.
  window.change = next => setProps(props => ({ ...props, ...next }))
  // React sets refs before it runs such effects, so begin finds window.player in place.
  useEffect(begin, [])
  return (
    <Player
      component={Film}
      durationInFrames={900}
      fps={30}
      compositionWidth={1920}
      compositionHeight={1080}
      numberOfSharedAudioTags={4}
      moveToBeginningWhenEnded={false}
      controls
      renderPlayPauseButton={({ playing }) => <i className="own-icon">{playing ? "pause" : "play"}</i>}
      renderCustomControls={() => <b id="custom">custom</b>}
      style={{ width: "100%", height: "100%" }}
      ref={player => {
        // React calls an inline ref with null before it passes the player again, and window.player
        // should stay usable meanwhile.
        if (player) window.player = player
      }}
      {...props}
    />
  )
}

/** Code that a test runs in the page counts as a user's deed, so the page tells by itself how it stands before one. */
function begin() {
  for (const name of ["play", "pause", "ended", "seeked", "error"] as const) {
    window.player.addEventListener(name, () => window.told.push(name))
  }
  // The tests wait for this message before they touch the page.
  if (location.hash !== "#play") return console.log("ready")
  window.player.play()
  const watch = () => {
    // Looks again at each picture until the film is past frame 15, half a second in. If it never
    // gets there, no message comes and the waiting test times out.
    if (window.player.getCurrentFrame() <= 15) return void requestAnimationFrame(watch)
    // The page may hold other audio elements, and src reads as a full address, so its end is
    // compared.
    const sound = [...document.querySelectorAll("audio")].find(audio => audio.src.endsWith("/sound.wav"))
    // Without such an element this is false, so a missing sound doesn't pass for a silent one.
    window.silentStart = !!sound?.paused
    // Must follow silentStart, which the test reads right after the message.
    console.log("ready")
  }
  watch()
}

// Set before the first render, as the film's effects count and push into them.
window.mounts = 0
window.drawn = []
window.told = []
createRoot(document.getElementById("root")!).render(<Page />)
