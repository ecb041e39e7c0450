import { createContext, useContext } from "react"
import config from "../../config/brand-outro.json" with { type: "json" }
import {
  type BrandOutroRender,
  type CustomBrand,
  inferOutroLocale,
  type OutroTextSource,
} from "../../contracts/film/outro-render.ts"
import type { OutroVariant } from "../../contracts/film/outro-variants.ts"
import type { VideoProject } from "../../contracts/film/project.ts"
import { getInputProps } from "../../engine/timeline/index.ts"
import { CustomOutro } from "./custom-outro.tsx"
import { MadeWithOutro } from "./made-with-outro.tsx"

export type BrandOutroProps = {
  variant?: OutroVariant
  /** Travels with the variant for those who encode it; the picture is the same. */
  version?: NonNullable<VideoProject["brandOutro"]>["version"]
  custom?: CustomBrand
  madeWith?: boolean
  /** Whose texts tell the outro's language when the render options leave it open. */
  localeSource?: OutroTextSource
  showEnglish?: boolean
  showChinese?: boolean
}

/** For players inside a page, which have no input properties. An empty record counts as given. */
export const BrandOutroRenderContext = createContext<BrandOutroRender | undefined>(undefined)

const DEFAULT_VARIANT = config.defaultVariant as OutroVariant
const FPS = 30

/** The one place that decides which outro closes a film. */
export function BrandOutro({ variant = DEFAULT_VARIANT, custom, localeSource, ...wordmark }: BrandOutroProps) {
  const given = useContext(BrandOutroRenderContext)
  const render = given ?? getInputProps<{ brandOutroRender?: BrandOutroRender }>().brandOutroRender ?? {}
  const brand = custom ?? render.custom
  const website = render.shareUrl || config.website
  if (brand) return <CustomOutro variant={variant} custom={brand} website={website} />
  if (variant !== "made-with") {
    return <CustomOutro variant={variant} custom={{ name: "Sorvane 澄幕", showAttribution: true }} website={website} />
  }
  const { showEnglish, showChinese } = wordmark
  const locale = render.locale ?? (localeSource && inferOutroLocale(localeSource))
  return <MadeWithOutro showEnglish={showEnglish} showChinese={showChinese} style={render.style} locale={locale} />
}

/** Length and version of an outro that is drawn by itself. */
export function calculateStandaloneMetadata({ props }: { props: BrandOutroProps }) {
  const variant = props.variant ?? DEFAULT_VARIANT
  const entry = config.variants.find(({ id }) => id === variant)
  if (!entry) throw new Error(`未知片尾版本：${variant}`)
  return {
    durationInFrames: Math.floor(FPS * entry.durationSeconds),
    fps: FPS,
    props: { ...props, variant: entry.id, version: entry.version },
  }
}
