// The chapters in Chinese. All that the two languages share stands in ../overview-kit.
import { outExpo, place, risen } from "../overview-kit/clock.tsx"

export const CHAPTERS = ["写一句", "现场播", "边看边改", "交给 agent", "带走"]

/** At most seven characters each: a card stands for one bar. */
export const SUBTITLES = ["从一句话开始", "每一帧当场画出", "配色节奏随手调", "你说，agent 改画面", "满意了再导出 MP4"]

export const CARD = { sublineLeft: 706, sublineAt: 0.2, haloWidth: 440 }

export function ChapterName({ text, s }: { text: string; s: number }) {
  return (
    <div style={{ ...place(700, 418), fontSize: 170, fontWeight: 800, lineHeight: 1.2, letterSpacing: "-0.01em" }}>
      {[...text].map((character, i) => (
        <span key={i} style={{ display: "inline-block", ...risen(outExpo((s - 0.1 - 0.0625 * i) / 0.12), 36) }}>
          {character}
        </span>
      ))}
    </div>
  )
}
