// Makes this machine able to build and run Sorvane. Plain JavaScript without packages: it runs before anything is installed.
import { execFileSync, spawnSync } from "node:child_process"
import { createHash } from "node:crypto"
import { accessSync, constants, existsSync, readFileSync, writeFileSync } from "node:fs"
import { delimiter, dirname, join } from "node:path"
import { fileURLToPath } from "node:url"

const ROOT = dirname(dirname(fileURLToPath(import.meta.url)))
/**
 * Lies inside node_modules, so whoever deletes that folder also deletes the stamp, and the next
 * run installs again.
 */
const STAMP = join(ROOT, "node_modules", ".sorvane-lock")

/** What has to be there, how to see it, and the package that brings it on each system. */
const PROGRAMS = [
  {
    name: "ffmpeg",
    there: () => onPath("ffmpeg") && onPath("ffprobe"),
    apt: "ffmpeg",
    dnf: "ffmpeg-free",
    pacman: "ffmpeg",
    brew: "ffmpeg",
  },
  { name: "Chromium", there: hasBrowser, apt: "chromium", dnf: "chromium", pacman: "chromium", brew: "chromium" },
  { name: "headless Chromium", there: hasHeadlessShell, apt: "chromium-headless-shell", dnf: "chromium-headless" },
  {
    name: "Poppler",
    there: () => onPath("pdftotext"),
    apt: "poppler-utils",
    dnf: "poppler-utils",
    pacman: "poppler",
    brew: "poppler",
  },
  { name: "ps", there: () => onPath("ps"), apt: "procps", dnf: "procps-ng", pacman: "procps-ng" },
  {
    name: "espeak-ng",
    there: () => onPath("espeak-ng"),
    apt: "espeak-ng",
    dnf: "espeak-ng",
    pacman: "espeak-ng",
    brew: "espeak-ng",
  },
  {
    // The clearer English voice of Linux; other systems bring voices of their own.
    name: "flite",
    // True on other systems, so the program never counts as missing there.
    there: () => process.platform !== "linux" || onPath("flite"),
    apt: "flite",
    dnf: "flite",
    pacman: "flite",
  },
  // The dialogs and the links of the desktop application.
  ...[
    ["zenity", "zenity"],
    ["xdg-utils", "xdg-mime"],
  ].map(([name, program]) => ({
    name,
    there: () => !isLinuxDesktop() || onPath(program),
    apt: name,
    dnf: name,
    pacman: name,
  })),
  {
    name: "Chinese fonts",
    there: () => hasFont("zh"),
    apt: "fonts-noto-cjk",
    dnf: "google-noto-sans-cjk-fonts",
    pacman: "noto-fonts-cjk",
  },
  {
    name: "emoji font",
    there: () => hasFont("und-zsye"),
    apt: "fonts-noto-color-emoji",
    dnf: "google-noto-color-emoji-fonts",
    pacman: "noto-fonts-emoji",
  },
]

/** Another apt may be at work, such as the system's own updates after a start. */
const LOCK_SECONDS = 600

/**
 * The keys are also the field names in PROGRAMS that hold the package names. If a machine has
 * several managers, the first one here is taken. `ownUser` marks the one that runs without sudo.
 */
const MANAGERS = {
  apt: {
    program: "apt-get",
    install: ["apt-get", "-o", `DPkg::Lock::Timeout=${LOCK_SECONDS}`, "install", "-y", "--no-install-recommends"],
    refresh: ["apt-get", "update"],
  },
  dnf: { program: "dnf", install: ["dnf", "install", "-y"] },
  pacman: { program: "pacman", install: ["pacman", "-S", "--noconfirm"] },
  brew: { program: "brew", install: ["brew", "install"], ownUser: true },
}

const [major] = process.versions.node.split(".").map(Number)
if (major < 20) stop(`Sorvane needs Node.js 20 or newer; this is ${process.versions.node}.`)
// Both calls have to stay below the constants: the functions are hoisted, but PROGRAMS and
// MANAGERS can't be read before their lines have run.
installPackages()
installPrograms()

function installPackages() {
  const digest = createHash("sha256")
    .update(readFileSync(join(ROOT, "package-lock.json")))
    .digest("hex")
  // The stamp holds the digest of the lock file of the last successful install; any change to that
  // file makes it differ.
  if (existsSync(STAMP) && readFileSync(STAMP, "utf8") === digest) return
  console.error("Installing packages …")
  // The output of npm goes to stderr, which leaves stdout to the caller. Windows needs the shell
  // because npm is a command script there.
  const { status } = spawnSync("npm", ["ci", "--no-audit", "--no-fund", "--loglevel=error"], {
    cwd: ROOT,
    stdio: ["ignore", 2, 2],
    shell: process.platform === "win32",
  })
  if (status !== 0) stop("The packages could not be installed. Is the npm registry reachable? Try again with: npm ci")
  // Written only now, because `npm ci` empties node_modules first, and because an install that
  // failed or was broken off must be tried again.
  writeFileSync(STAMP, digest)
}

function installPrograms() {
  const missing = PROGRAMS.filter(program => !program.there())
  if (!missing.length) return
  const names = missing.map(program => program.name).join(", ")
  const key = Object.keys(MANAGERS).find(candidate => onPath(MANAGERS[candidate].program))
  // Programs that have no package under this manager drop out, such as the Chinese fonts with
  // brew. Without any manager the key is undefined, and the list is empty.
  const packages = missing.map(program => program[key]).filter(Boolean)
  if (!key || !packages.length) stop(`Missing: ${names}. Please install them and start again.`)
  const { install, refresh, ownUser } = MANAGERS[key]
  // Where there is no getuid the comparison is false, so sudo is put in front.
  const asRoot = ownUser || process.getuid?.() === 0 ? [] : ["sudo"]
  const byHand = [...asRoot, ...install, ...packages].join(" ")
  // Asks whether sudo works without a password, since nobody may be there to type one. If it
  // doesn't, or there is no sudo, the user gets the whole command to run.
  if (asRoot.length && spawnSync("sudo", ["-n", "true"], { stdio: "ignore" }).status !== 0) {
    stop(`Missing: ${names}. Install them with this command, then start again:\n  ${byHand}`)
  }
  console.error(`Installing ${names} …`)
  // Errors go to the terminal, or with "pipe" back to the caller. LC_ALL asks for English
  // messages, since refreshLists looks for an English phrase in them.
  const run = (command, errors = 2) => {
    const [program, ...args] = [...asRoot, ...command]
    const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive", LC_ALL: "C" }
    return spawnSync(program, args, { stdio: ["ignore", "ignore", errors], env, encoding: "utf8" })
  }
  // A failed refresh does not stop the setup; only the install after it decides.
  if (refresh) refreshLists(() => run(refresh, "pipe").stderr ?? "")
  if (run([...install, ...packages]).status !== 0) stop(`${names} could not be installed. Try it by hand:\n  ${byHand}`)
}

/** For the lists, apt itself does not wait. */
function refreshLists(refresh) {
  const isLocked = errors => errors.includes("Could not get lock")
  let errors = refresh()
  // Tries again every two seconds while another process has the lock, at most 300 times. Any other
  // error ends the loop at once.
  for (let waited = 0; isLocked(errors) && waited < LOCK_SECONDS; waited += 2) {
    // Nobody ever wakes this memory, so the wait runs out after 2000 ms. It is a pause without
    // async code.
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 2000)
    errors = refresh()
  }
  // Only the last attempt is shown; the lock messages before it are dropped.
  process.stderr.write(errors)
}

function onPath(name) {
  // On Windows a program has an ending that the name lacks, so `npm` is also looked for as
  // `npm.cmd`.
  const endings = process.platform === "win32" ? [".exe", ".cmd", ""] : [""]
  return (process.env.PATH ?? "")
    .split(delimiter)
    .some(folder => folder && endings.some(end => executable(join(folder, name + end))))
}

function executable(path) {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

function isLinuxDesktop() {
  return process.platform === "linux" && Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)
}

function hasBrowser() {
  // On a Mac the browser is an application folder and need not be on the PATH.
  const installed = ["/Applications/Chromium.app", "/Applications/Google Chrome.app"]
  return ["chromium", "chromium-browser", "google-chrome"].some(onPath) || installed.some(existsSync)
}

/** Only Linux packages it apart; elsewhere the ordinary browser draws. */
function hasHeadlessShell() {
  if (process.platform !== "linux" || !(onPath("apt-get") || onPath("dnf"))) return true
  return (
    onPath("chromium-headless-shell") ||
    onPath("headless_shell") ||
    existsSync("/usr/lib/chromium/chromium-headless-shell")
  )
}

function hasFont(language) {
  if (process.platform !== "linux") return true
  try {
    // fc-list prints nothing if no font covers the language, so an empty answer means there is
    // none.
    return (
      execFileSync("fc-list", [`:lang=${language}`, "family"], {
        encoding: "utf8",
        stdio: ["ignore", "pipe", "ignore"],
      }).trim() !== ""
    )
  } catch {
    // Without fc-list the font counts as missing too.
    return false
  }
}

/**
 * Never returns, so callers need no `return` after it: installPrograms relies on that when it goes
 * on to use `key`.
 */
function stop(message) {
  console.error(message)
  process.exit(1)
}
