// The page is also served without the closing slash of its address, but fonts and reloads are found relative to it.
// This runs as it is loaded, before the fonts are asked for.
if (!/\/(index\.html)?$/.test(location.pathname)) {
  history.replaceState(null, "", `${location.pathname}/${location.search}`)
}
