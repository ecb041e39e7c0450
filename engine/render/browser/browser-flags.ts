import { statfsSync } from "node:fs"
import type { BrowserOptions, Viewport } from "../types.ts"
import { isHeadlessShell } from "./browser-executable.ts"

const ALWAYS = [
  "--no-first-run",
  "--no-default-browser-check",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-default-apps",
  "--disable-extensions",
  "--disable-sync",
  "--disable-quic",
  "--force-webrtc-ip-handling-policy=disable_non_proxied_udp",
  "--disable-breakpad",
  "--mute-audio",
  "--autoplay-policy=no-user-gesture-required",
  "--hide-scrollbars",
  "--disable-lcd-text",
  "--font-render-hinting=none",
  "--force-color-profile=srgb",
  "--force-device-scale-factor=1",
  "--disable-background-timer-throttling",
  "--disable-backgrounding-occluded-windows",
  "--disable-renderer-backgrounding",
  "--enable-blink-features=CanvasDrawElement",
  // Where only a part of a tile is drawn again, edges differ from those of a whole one.
  "--disable-partial-raster",
]

/** Pages draw as fast as they can, not as fast as a screen shows. */
const UNLIMITED = ["--disable-frame-rate-limit", "--disable-gpu-vsync"]
const BEGIN_FRAMES = ["--enable-begin-frame-control", "--run-all-compositor-stages-before-draw"]

/**
 * Only WebGL comes from SwiftShader: pages drawn by it take ten times as long, and 2D canvases differ from one drawing
 * to the next.
 */
const SOFTWARE_GL = [
  "--use-gl=angle",
  "--use-angle=swiftshader",
  "--enable-unsafe-swiftshader",
  "--disable-gpu-compositing",
  "--disable-accelerated-2d-canvas",
]

const ENOUGH_SHARED_MEMORY = 512 * 1024 * 1024

export function browserFlags(executable: string, options: BrowserOptions, size: Viewport, profile: string): string[] {
  return [
    ...ALWAYS,
    ...(options.beginFrameControl ? BEGIN_FRAMES : UNLIMITED),
    ...glFlags(options.chromiumOptions?.gl),
    ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
    ...(isHeadlessShell(executable) ? [] : ["--headless=new"]),
    ...(hasSharedMemory() ? [] : ["--disable-dev-shm-usage"]),
    `--window-size=${size.width},${size.height}`,
    `--user-data-dir=${profile}`,
    "--remote-debugging-pipe",
    "about:blank",
  ]
}

function glFlags(gl: string | null | undefined): string[] {
  if (!gl) return []
  return gl === "angle" ? SOFTWARE_GL : [`--use-gl=${gl}`]
}

/** Containers often have 64 MB, with which large pages crash. */
export function hasSharedMemory(): boolean {
  if (process.platform !== "linux") return true
  try {
    const { bavail, bsize } = statfsSync("/dev/shm")
    return bavail * bsize >= ENOUGH_SHARED_MEMORY
  } catch {
    return false
  }
}
