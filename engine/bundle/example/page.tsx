// The page that bundle.test.ts builds: each kind of thing that a page may import.
import { Composition, registerRoot, staticFile } from "remotion"
import dot from "./dot.svg"
import words from "./words.json"

function Board() {
  return (
    <>
      <img src={dot} alt="" />
      <p className="sheet">{words.greeting}</p>
    </>
  )
}

registerRoot(() => <Composition id="board" component={Board} width={64} height={36} fps={30} durationInFrames={2} />)

Object.assign(window, {
  async loadPiece() {
    const { colorOf } = await import("./piece.ts")
    return colorOf(document.querySelector(".sheet") ?? document.body)
  },
  loadPublic: (name: string) => import(staticFile(name)),
})
