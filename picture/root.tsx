import outro from "../config/brand-outro.json" with { type: "json" }
import type { VideoProject } from "../contracts/film/project.ts"
import { Composition } from "../engine/timeline/index.ts"
import { AppIcon } from "./brand/app-icon.tsx"
import { BrandOutro, calculateStandaloneMetadata } from "./brand/brand-outro.tsx"
import defaultProject from "./default-project.json" with { type: "json" }
import { filmLength, Video } from "./video.tsx"

const OUTRO_SIZES = {
  BrandOutro: [1920, 1080],
  BrandOutroPortrait: [1080, 1920],
  BrandOutro4K: [3840, 2160],
  BrandOutroPortrait4K: [2160, 3840],
}

export function RemotionRoot() {
  const variant = outro.defaultVariant
  const version = outro.variants.find(({ id }) => id === variant)?.version
  return (
    <>
      <Composition
        id="DocumentVideo"
        component={Video}
        defaultProps={{ project: defaultProject }}
        calculateMetadata={({ props }: { props: { project: VideoProject } }) => {
          const { width, height, fps } = props.project
          return { width, height, fps, durationInFrames: filmLength(props.project) }
        }}
      />
      {Object.entries(OUTRO_SIZES).map(([id, [width, height]]) => (
        <Composition
          key={id}
          id={id}
          component={BrandOutro}
          width={width}
          height={height}
          defaultProps={{ variant, version }}
          calculateMetadata={calculateStandaloneMetadata}
        />
      ))}
      <Composition
        id="AppIcon"
        component={AppIcon}
        fps={30}
        durationInFrames={1}
        defaultProps={{ platform: "mac", flat: false, size: 1024 }}
        calculateMetadata={({ props: { size } }) => ({ width: size, height: size })}
      />
    </>
  )
}
