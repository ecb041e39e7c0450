// Sizes and animation lengths as style sheets write them.
import { withoutCssComments } from "../html-references.ts"

/** Each innermost block, so that rules inside media blocks count like all others. */
export function styleRules(css: string): { selector: string; declarations: string }[] {
  const parts = withoutCssComments(css).split(/([{}])/)
  return parts.flatMap((declarations, at) => {
    if (parts[at - 1] !== "{" || parts[at + 1] !== "}") return []
    // Statements such as an import may stand before the selector.
    return { selector: parts[at - 2].replace(/^[\s\S]*;/, "").trim(), declarations }
  })
}

export const pixelsOf = (declarations: string, side: "width" | "height") =>
  new RegExp(`(?:^|;)\\s*${side}\\s*:\\s*([\\d.]+)px`, "i").exec(declarations)?.[1]

const TIME = /^([\d.]+)(m?)s$/i

function secondsOf(token = ""): number {
  const [, amount, milli] = TIME.exec(token) ?? []
  return Number(amount) / (milli ? 1000 : 1) || 0
}

/** When the last finite animation of a rule ends; 0 without any. */
export function animationSeconds(declarations: string): number {
  const values = new Map<string, string>()
  for (const declaration of declarations.toLowerCase().split(";")) {
    const [name, value = ""] = declaration.split(":")
    // The commas and numbers of an easing function belong to no animation.
    values.set(name.trim(), value.replace(/\([^)]*\)|!important/g, ""))
  }
  const list = (name: string, otherwise = "") => (values.get(name) ?? otherwise).split(",").map(item => item.trim())
  const counts = list("animation-iteration-count", "1")
  const delays = list("animation-delay", "0s")
  const longhand = list("animation-duration").map((duration, i) => {
    const count = Number(counts[i % counts.length])
    if (!duration || !Number.isFinite(count) || count <= 0) return 0
    return secondsOf(duration) * count + secondsOf(delays[i % delays.length])
  })
  return Math.max(...list("animation").map(shorthandSeconds), ...longhand)
}

function shorthandSeconds(animation: string): number {
  const words = animation.split(/\s+/)
  if (words.includes("infinite")) return 0
  const [duration, delay] = words.filter(word => TIME.test(word))
  const count = Number(words.find(word => /^\d*\.?\d+$/.test(word)) ?? 1)
  return secondsOf(duration) * count + secondsOf(delay)
}
