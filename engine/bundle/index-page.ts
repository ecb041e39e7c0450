import type { StaticFile } from "./public-files.ts"

/**
 * The page that loads the bundle, from any address. A server that isolates the page moves each inline script into a file
 * and empties the one that sets the static files or the working folder, so each value has a script of its own.
 */
export function indexPage(staticFiles: StaticFile[]): string {
  return `<!doctype html>
<html>
<head>
<meta charset="utf-8">
<title>Render page</title>
<link rel="icon" href="data:,">
<style>body { margin: 0 }</style>
<script>window.remotion_staticFiles = ${inScript(staticFiles)}</script>
<script>window.remotion_cwd = null</script>
<script>window.remotion_staticBase = "./public"</script>
</head>
<body>
<div id="root"></div>
<script type="module" src="./index.js"></script>
</body>
</html>
`
}

function inScript(value: unknown): string {
  return JSON.stringify(value).replaceAll("<", "\\u003c")
}
