// Kept in the workbench's origin: the player's origin changes with every start of its server.
const KEY = "zr.pick-hint-seen"

let seen = false

export function pickHintSeen(remember = false): boolean {
  seen ||= remember
  try {
    if (remember) localStorage.setItem(KEY, "1")
    else seen ||= localStorage.getItem(KEY) === "1"
  } catch {
    // Without storage the hint stays closed for the life of the page.
  }
  return seen
}
