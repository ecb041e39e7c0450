// Opens the manual that the page's address asks for. Of each text only the one in that manual's language is shown.
function showManual(): void {
  const asked = new URLSearchParams(location.search)
  const guide = ["product", "agent"].find(name => name === asked.get("guide")) ?? "quick"
  const language = (asked.get("locale") || navigator.language).startsWith("zh") ? "zh" : "en"
  const fragment = location.hash.slice(1)
  const id = fragment.replace(/^voice-choice-/, "product-") || `${guide}-${language}`
  const sections = [...document.querySelectorAll("details")]
  if (!sections.some(section => section.id === id)) return
  for (const section of sections) section.open = section.id === id
  document.documentElement.lang = id.endsWith("-zh") ? "zh-CN" : "en"
  document.title = document.querySelector(`h1 [lang="${document.documentElement.lang}"]`)?.textContent ?? ""
  if (fragment) requestAnimationFrame(() => document.getElementById(fragment)?.scrollIntoView({ block: "start" }))
}

// Opened as a file, the page has no workbench to return to.
document.getElementById("return-link")?.toggleAttribute("hidden", location.protocol === "file:")
addEventListener("hashchange", showManual)
showManual()
