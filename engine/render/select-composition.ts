import type { CompositionRecord } from "../timeline/film-page.ts"
import { openFilmPage } from "./drawing/film-page.ts"
import { renderCall } from "./render-call.ts"
import type { RenderCallOptions } from "./types.ts"

/** A composition as the page has it for these input properties, its metadata calculated. */
export function selectComposition(options: RenderCallOptions & { id: string }): Promise<CompositionRecord> {
  return renderCall(options, async (browser, _, serveUrl) => {
    const { film, close } = await openFilmPage({
      ...options,
      serveUrl,
      browser,
      viewport: { width: 1280, height: 720 },
    })
    try {
      return withoutBase(await film.select(options.id), new URL(".", serveUrl).href)
    } finally {
      await close()
    }
  })
}

/** The page that draws the composition may stand at another address, so its own files are named from where it stands. */
function withoutBase(composition: CompositionRecord, base: string): CompositionRecord {
  return JSON.parse(JSON.stringify(composition).replaceAll(base, "./"))
}
