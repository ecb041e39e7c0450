import "katex/dist/katex.min.css"

export * as katex from "katex"
