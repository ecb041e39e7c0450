// The picture with which a finished film is posted: its title, its cover and a code of the address to share.
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { refusal } from "../../../contracts/failure.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { appDir } from "../../base/disk/paths.ts"
import { BRAND_OUTRO_CONFIG } from "../../base/outro-config.ts"
import { openRendererBrowser } from "../renderer/electron-renderer.ts"
import { resolveRenderPaths } from "../renderer/render-paths.ts"
import { canonical } from "../segments/cache-key.ts"
import { storedPicture, storePicture } from "../segments/film-pictures.ts"
import { browserIdentity } from "../segments/renderer-identity.ts"
import { qrSvg } from "./share-qr.ts"

export const SHARE_LINE = "用 Sorvane 澄幕做的"

type ShareCardRequest = { coverFile: string; title: string; output: string; shareUrl?: string }
type ShareCard = {
  output: string
  /** What the QR code says; empty without one. */
  referralUrl: string
  /** Why there is no QR code although an address was given. */
  warning?: string
}

const WEBSITE = "sorvane.example"
const SIZE = { width: 1200, height: 675 }
const FONTS = { "Quenlomir Noto Sans": "noto-sans-latin", "Quenlomir Noto Sans SC": "noto-sans-sc-common" }

export function shareCardSettings(config: { website?: unknown } = BRAND_OUTRO_CONFIG): { website: string } {
  const { website } = config
  return { website: (typeof website === "string" && website.trim()) || WEBSITE }
}

export async function generateShareCard(request: ShareCardRequest): Promise<ShareCard> {
  const { coverFile, title, output, shareUrl = "" } = request
  if (!coverFile || !output || typeof title !== "string" || !title.trim()) {
    throw refusal("SHARE_CARD_INCOMPLETE")
  }
  const cover = dataAddress(await readFile(coverFile))
  const { qr, ...referral } = referralCode(shareUrl)
  const html = await cardPage(title, qr)
  const picture = (await storedPicture(await cardName(html, cover))) ?? (await drawCard(html, Promise.resolve(cover)))
  await mkdir(dirname(output), { recursive: true })
  await writeFile(output, picture)
  return { output, ...referral }
}

export type CardAhead = ReturnType<typeof shareCardAhead>

/**
 * Draws the card while its film is still being made, so that `generateShareCard` finds it stored: most of a card's time
 * goes to its browser and fonts, which need no cover. What fails here is tried again there, and told there.
 */
export function shareCardAhead({ title, shareUrl = "" }: Pick<ShareCardRequest, "title" | "shareUrl">) {
  let give: (cover: Uint8Array | null) => void = () => {}
  const given = new Promise<Uint8Array | null>(resolve => {
    give = resolve
  })
  let drawing: Promise<unknown> | undefined
  const draw = async () => {
    const cover = given.then(picture => (picture ? dataAddress(picture) : Promise.reject(new Error("No cover"))))
    // It may fail before the page asks for it.
    cover.catch(() => {})
    return drawCard(await cardPage(title, referralCode(shareUrl).qr), cover)
  }
  return {
    begin() {
      drawing ??= draw().catch(() => {})
    },
    setCover: (cover: Uint8Array) => give(cover),
    /** Resolves when the card's browser is gone. Without a cover by now, no card is drawn. */
    async end() {
      give(null)
      await drawing
    },
  }
}

/** The page and its cover hold all that the card shows, so that the same two give the same picture. */
const cardName = async (html: string, cover: string) =>
  `card-${sha256(canonical({ ...(await browserIdentity()), html, cover }))}`

async function drawCard(html: string, cover: Promise<string>): Promise<Buffer> {
  const picture = await photograph(html, cover)
  await storePicture(await cardName(html, await cover), picture)
  return picture
}

function dataAddress(picture: Uint8Array): string {
  const content = Buffer.from(picture)
  return `data:${pictureType(content)};base64,${content.toString("base64")}`
}

function pictureType(content: Buffer): string {
  if (content.subarray(0, 8).equals(Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]))) return "image/png"
  if (content[0] === 0xff && content[1] === 0xd8) return "image/jpeg"
  throw refusal("SHARE_COVER_UNSUPPORTED")
}

/** An address that cannot be shared costs the card its code, never the film its card. */
function referralCode(shareUrl: string): { qr: string; referralUrl: string; warning?: string } {
  try {
    const referralUrl = shareReferralUrl(shareUrl)
    return { qr: referralUrl && qrSvg(referralUrl), referralUrl }
  } catch (error) {
    return { qr: "", referralUrl: "", warning: (error as Error).message }
  }
}

/** The address with a mark by which visits from shared cards are told apart. */
export function shareReferralUrl(address: string): string {
  if (!address) return ""
  const url = new URL(address)
  if (!["http:", "https:"].includes(url.protocol)) throw refusal("SHARE_ADDRESS_SCHEME")
  if (url.username || url.password) throw refusal("SHARE_ADDRESS_LOGIN")
  url.searchParams.set("ref", "share")
  return url.href
}

async function photograph(html: string, cover: Promise<string>): Promise<Buffer> {
  const { browserExecutable } = resolveRenderPaths(appDir())
  const browser = await openRendererBrowser("chrome", { browserExecutable, logLevel: "error" })
  try {
    const page = await browser.newPage()
    await page.setViewport({ ...SIZE, deviceScaleFactor: 1 })
    await page.setContent(html)
    await page.evaluate(async () => void (await document.fonts.ready))
    const showCover = async (address: string) => {
      for (const image of document.images) image.src = address
      // Large pictures are decoded after they have loaded; one that fails leaves its place empty.
      await Promise.all([document.fonts.ready, ...[...document.images].map(image => image.decode().catch(() => {}))])
    }
    await page.evaluate(showCover, await cover)
    const { data } = await page.cdp.send("Page.captureScreenshot", { format: "png", captureBeyondViewport: false })
    await page.close()
    return Buffer.from(data, "base64")
  } finally {
    await browser.close({ silent: true })
  }
}

/** The fonts travel in the page, so that the card looks the same on every machine. */
async function fontFaces(): Promise<string> {
  const faces = Object.entries(FONTS).map(async ([family, name]) => {
    const data = await readFile(join(appDir(), "public", "fonts", `${name}.woff2`), "base64")
    return `@font-face{font-family:"${family}";font-weight:100 900;src:url(data:font/woff2;base64,${data}) format("woff2")}`
  })
  return (await Promise.all(faces)).join("\n")
}

const ENTITIES: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;", "'": "&#39;" }
const escaped = (text: string) => text.replace(/[&<>"']/g, character => ENTITIES[character])

/** Both of its pictures are the cover, which is put in afterwards. */
async function cardPage(title: string, qr: string): Promise<string> {
  return `<!doctype html>
<html lang="zh">
<meta charset="utf-8">
<style>
${await fontFaces()}
* { box-sizing: border-box; margin: 0 }
body {
  position: relative; width: 1200px; height: 675px; overflow: hidden; background: #0C1420; color: #F5F4EC;
  font-family: ${Object.keys(FONTS)
    .map(family => `"${family}"`)
    .join(", ")}, "PingFang SC", "Microsoft YaHei", Arial, sans-serif;
}
.backdrop {
  position: absolute; inset: -60px; width: 1320px; height: 795px; object-fit: cover;
  filter: blur(56px) brightness(.34) saturate(1.1);
}
.veil {
  position: absolute; inset: 0;
  background: linear-gradient(90deg, rgb(12 20 32), rgb(12 20 32 / .94) 34%, rgb(12 20 32 / .5));
}
main { position: absolute; inset: 60px 60px 56px 68px; display: grid; grid-template-columns: 380px 1fr; gap: 44px }
.words { display: flex; flex-direction: column; justify-content: space-between; min-height: 0 }
h1 {
  font-size: 46px; line-height: 1.26; font-weight: 650; overflow-wrap: anywhere; text-wrap: pretty;
  display: -webkit-box; -webkit-box-orient: vertical; -webkit-line-clamp: 5; overflow: hidden;
}
footer { display: grid; gap: 22px }
.code { display: grid; place-items: center; width: 112px; height: 112px; padding: 8px; border-radius: 8px; background: #fff }
/* Two whole pixels for every module, on whole pixels: readers fail at uneven ones. */
.code svg { display: block; width: 90px; height: 90px }
.rule { width: 64px; height: 4px; background: #C9F65A }
footer p { height: 32px; font-size: 22px; line-height: 1.45; font-weight: 500; color: rgb(245 244 236 / .86) }
.cover { display: grid; place-items: center; min-width: 0; min-height: 0 }
.cover img {
  display: block; max-width: 100%; max-height: 559px; border-radius: 12px;
  box-shadow: 0 28px 64px rgb(0 0 0 / .45), 0 0 0 1px rgb(245 244 236 / .12);
}
</style>
<img class="backdrop" alt="">
<div class="veil"></div>
<main>
  <section class="words">
    <h1>${escaped(title.trim())}</h1>
    <footer>${qr && `<div class="code">${qr}</div>`}<div class="rule"></div><p>${SHARE_LINE}</p></footer>
  </section>
  <section class="cover"><img alt=""></section>
</main>
</html>`
}
