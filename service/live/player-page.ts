// The generated texts from which a player page starts.
import pageI18n from "./page/i18n.ts?page"
import { createPlayerTranslator, type PlayerI18n } from "./player-translator.ts"

/**
 * Numeric references work in text and in double-quoted attributes alike: "<" becomes "&#60;".
 * Single quotes are left as they are, so a value must not stand between them.
 */
const escaped = (text: string) => text.replace(/[&<>"]/g, character => `&#${character.charCodeAt(0)};`)

export function liveIndexHtml(token: string, styles: readonly string[], i18n: PlayerI18n): string {
  const { locale, t } = createPlayerTranslator(i18n)
  const links = styles.map(style => `<link rel="stylesheet" href="/${token}/app/${escaped(style)}">`)
  // The two plain scripts run in their order while the page is parsed. The module waits until
  // parsing is done, so it finds the words, the project and the root element in place.
  return `<!doctype html>
<html lang="${escaped(locale)}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escaped(t("title"))}</title>
<link rel="icon" href="data:,">
${links.join("\n")}
</head>
<body>
<div id="root"></div>
<script src="/${token}/boot.js?locale=${encodeURIComponent(locale)}"></script>
<script src="/${token}/project.js"></script>
<script type="module" src="/${token}/app/entry.js"></script>
</body>
</html>
`
}

export function liveBootJs(token: string, i18n: PlayerI18n): string {
  return `window.remotion_staticBase = ${JSON.stringify(`/${token}/public`)};\n${pageI18n(i18n)};\n`
}

export function liveProjectJs({ boot, revision }: { boot: string; revision: number }): string {
  // The revision is appended after the boot text, which must already have created window.__zrLive.
  return `${boot}window.__zrLive.revision = ${revision};\n`
}
