// The virtual clock inside a page. It takes over time, chance, timers, animations and media, so that the picture at a
// second depends on that second alone. Forwards it replays every frame; backwards it loads the page anew.
import type { ZrHtmlControl, ZrHtmlState } from "../../../../contracts/live-protocol.ts"
import type { OnRefusedWay } from "../../../../contracts/ways-out.ts"
import type { CompositionWindow, Hint, HyperframesRuntime, TimelineAdapter } from "../hyperframes-clock.ts"

/**
 * Replaces the page's sources of time with functions that read one variable, `now`, and moves it
 * frame by frame. `onControl` turns messages from the parent window into `target`, `playing` and
 * `seeking`; `schedule` then queues a `run`, which jumps, advances or reloads, and `report` posts
 * the state back. A frame fires due timers, then frame callbacks, waits for what is loading, and
 * places animations and media last. `boot` builds the first frame once the document is parsed and
 * sets `ready`, before which nothing is reported or scheduled. `now` and `target` are in
 * milliseconds, messages in seconds.
 */
export type ClockConfig = {
  parentOrigin: string
  fps: number
  durationSeconds: number
  compositionNonce?: string
  runtime?: HyperframesRuntime
}

type Callback = (...args: unknown[]) => unknown
/**
 * `due` is in virtual milliseconds; `repeat` is the interval, or 0 for a timer that fires once.
 */
type Timer = { id: number; callback: Callback; due: number; repeat: number; args: unknown[] }
/** It stood at `offset` when the clock stood at `origin`; milliseconds for an animation, seconds for a medium. */
type Course = { origin: number; offset: number; rate: number; active: boolean }

/** One function however long: it is sent to the page as text, and so refers to nothing outside itself. */
export function installHtmlClock(
  { parentOrigin, fps, durationSeconds, compositionNonce, runtime }: ClockConfig,
  createAdapter: (page: CompositionWindow, hint: Hint) => TimelineAdapter,
  closeWaysOut?: (onRefused: OnRefusedWay) => void,
): void {
  const page: typeof window & { __zrHtmlClockInstalled?: true; __zrUsed?(): string[]; gsap?: any } = window
  // A second installation would take the replaced functions for the real ones.
  if (page.__zrHtmlClockInstalled) return
  page.__zrHtmlClockInstalled = true

  const END = durationSeconds * 1000
  const STEP = 1000 / fps
  const EPOCH = Date.UTC(2026, 0, 1)
  const TOLERANCE = 0.000001
  const MARKER = "&__zr_html_clock="
  const MEDIA_WAIT_MS = 250
  const LOAD_WAIT_MS = 3000
  const ARRIVAL_WAIT_MS = 5000
  const PROMISE_TURNS = 32

  // A page's own `var parent` or `const history` would hide these from code that runs later.
  const { parent: workbench, history: pageHistory, CSSTransition, URL } = page
  // Taken before anything is replaced: the clock's own waits and measurements must run on real
  // time. The methods of animations and media stay unbound and are given their object by `call`.
  const real = {
    timeout: page.setTimeout.bind(page) as (action: () => void, ms: number) => number,
    clear: page.clearTimeout.bind(page),
    now: performance.now.bind(performance),
    frame: page.requestAnimationFrame.bind(page),
    animate: Element.prototype.animate,
    pauseAnimation: Animation.prototype.pause,
    playAnimation: Animation.prototype.play,
    animationTime: Object.getOwnPropertyDescriptor(Animation.prototype, "currentTime"),
    pauseMedium: HTMLMediaElement.prototype.pause,
  }

  let now = 0
  let lastId = 0
  // A fixed start gives the same numbers after every reload, which a replay relies on. It must not
  // be 0, from which `nextChance` would never get away.
  let chance = 0x7175656e
  let ready = false
  let playing = false
  let seeking = false
  let reloading = false
  let target = 0
  /** Moves with every command; a run that began under another stops before its next frame. */
  let version = 0
  // A real moment and the virtual time that belonged to it; playback adds the real time passed
  // since then.
  let anchor = { real: 0, virtual: 0 }
  let inferredDuration = 0
  // Once a callback of the page has run, its picture may depend on every frame before, so direct
  // jumps end here.
  let hasCalledBack = false
  let pendingTick: number | undefined
  /** Runs take turns, so that a frame that has begun is always finished. */
  let running = Promise.resolve()

  const timers = new Map<number, Timer>()
  const frameCallbacks = new Map<number, Callback>()
  const animations = new WeakMap<Animation, Course>()
  const media = new WeakMap<HTMLMediaElement, Course>()
  /** The document forgets an animation that is over, and a direct seek may go back into it. */
  const seenAnimations = new Set<Animation>()
  /** What the page has asked for and does not have yet, with its address. */
  const arriving = new Map<Promise<unknown>, string>()
  // Addresses without query or fragment that have used up the wait in `arrivals`.
  const givenUp = new Set<string>()
  const lentOrigin = new WeakSet<Element>()
  const used = new Set<string>()
  const diagnostics = new Map<string, string>()
  const adapter = createAdapter(page, hint)

  const clamp = (value: number, highest: number) => Math.min(Math.max(value, 0), highest)
  const realPause = (ms = 0) => new Promise<void>(done => real.timeout(done, ms))
  // The tolerance absorbs rounding: at 25 fps, 119.9999999 ms counts as frame 3, not 2.
  const frameOf = (time: number) => Math.floor((time + TOLERANCE) / STEP)

  function report(extra: Partial<ZrHtmlState> = {}) {
    if (!ready) return
    const state: ZrHtmlState = {
      type: "zr-html-state",
      seconds: now / 1000,
      playing,
      ready,
      seeking,
      fps,
      durationSeconds,
      ...(inferredDuration > 0 && { inferredDuration }),
      used: [...used],
      diagnostics: [...diagnostics].map(([code, detail]) => ({ code, detail })),
      ...extra,
    }
    workbench.postMessage(state, parentOrigin)
  }

  function hint(code: string, detail: string) {
    // Many hints come from work done in every frame; without this, each would post the same state
    // again.
    if (diagnostics.get(code) === detail) return
    diagnostics.set(code, detail)
    report()
  }

  function attempt(code: string, detail: string, action: () => void) {
    try {
      action()
    } catch {
      hint(code, detail)
    }
  }

  function replace(owner: object, name: string, value: unknown) {
    attempt(`CLOCK_PATCH_${name}`, `${name} 无法接管；仍可预览。`, () => {
      // Defined rather than assigned, since assignment can't change a read-only property such as
      // `performance.timeOrigin`.
      Object.defineProperty(owner, name, { value, configurable: true, writable: true })
    })
  }

  function use<Value>(name: string, value: Value): Value {
    used.add(name)
    return value
  }

  function takeOverTime() {
    replace(performance, "now", () => use("performance.now", now))
    replace(performance, "timeOrigin", EPOCH)
    // A proxy keeps `instanceof`, `Date.UTC` and `Date.parse` working. Arguments are passed on as
    // they are; only a date made without any gets the virtual time.
    const VirtualDate = new Proxy(Date, {
      construct: (date, args, kind) => use("Date", Reflect.construct(date, args.length ? args : [EPOCH + now], kind)),
      apply: date => use("Date", new date(EPOCH + now).toString()),
    })
    // The proxy hands this definition on to the real `Date`, so code that gets there through a
    // date's `constructor` also reads the virtual time.
    replace(VirtualDate, "now", () => use("Date.now", EPOCH + now))
    replace(page, "Date", VirtualDate)
    attempt("TIMELINE_MONITOR", "无法监测 document.timeline；预览仍可继续。", () => {
      const { timeline } = document
      // Only watched: the page still gets the real timeline.
      const get = () => {
        used.add("document.timeline")
        hint("DOCUMENT_TIMELINE", "document.timeline 未接管；建议使用 rAF 时间参数或 performance.now()。")
        return timeline
      }
      Object.defineProperty(document, "timeline", { get, configurable: true })
    })
  }

  function nextChance() {
    chance ^= chance << 13
    chance ^= chance >>> 17
    chance ^= chance << 5
    // The shifts work on signed numbers; this makes the result 0 to 2^32 - 1, so that
    // `Math.random` stays below 1.
    return chance >>> 0
  }

  function takeOverChance() {
    replace(Math, "random", () => use("Math.random", nextChance() / 2 ** 32))
    if (!page.crypto) return
    replace(page.crypto, "getRandomValues", (array: Uint8Array) => {
      used.add("crypto.getRandomValues")
      // As in browsers, float arrays and a `DataView` are refused; the names of the big integer
      // arrays match as well.
      const isInteger = ArrayBuffer.isView(array) && /int/i.test(array[Symbol.toStringTag] ?? "")
      if (!isInteger) throw new TypeError("Expected an integer TypedArray")
      if (array.byteLength > 65536) throw new DOMException("getRandomValues exceeds 65536 bytes", "QuotaExceededError")
      // Limited to the part of the buffer that the array covers, so its neighbours stay untouched.
      const bytes = new Uint8Array(array.buffer, array.byteOffset, array.byteLength)
      for (let i = 0; i < bytes.length; i++) bytes[i] = nextChance() & 255
      return array
    })
  }

  function takeOverCallbacks() {
    for (const name of ["setTimeout", "setInterval"]) {
      replace(page, name, (handler: unknown, ms?: unknown, ...args: unknown[]) => {
        used.add(name)
        if (typeof handler !== "function") hint("STRING_TIMER", "字符串定时器受 CSP 限制；请改成函数回调。")
        // A string is never run, but still gets an id that the page can clear.
        const callback = typeof handler === "function" ? (handler as Callback) : () => {}
        // At least 1 ms, also for NaN: a page that keeps setting timers of 0 would otherwise hold
        // `advanceFrame` at one moment without end.
        const delay = Math.max(1, Number(ms) || 0)
        const id = ++lastId
        timers.set(id, { id, callback, due: now + delay, repeat: name === "setInterval" ? delay : 0, args })
        return id
      })
    }
    // One map serves both kinds, so either function clears either kind, as in browsers.
    for (const name of ["clearTimeout", "clearInterval"]) replace(page, name, (id: number) => void timers.delete(id))
    replace(page, "requestAnimationFrame", (callback: Callback) => {
      used.add("requestAnimationFrame")
      if (typeof callback !== "function") throw new TypeError("rAF callback must be a function")
      frameCallbacks.set(++lastId, callback)
      return lastId
    })
    replace(page, "cancelAnimationFrame", (id: number) => void frameCallbacks.delete(id))
  }

  // With origin 1000, offset 200 and rate 2, an animation stands at 200 + 500 * 2 = 1200 when
  // `now` is 1500. An inactive one stays at its offset.
  const timeOf = ({ origin, offset, rate, active }: Course) => (active ? offset + (now - origin) * rate : offset)
  const rateOf = ({ playbackRate }: Animation) => (Number.isFinite(playbackRate) ? playbackRate : 1)

  function courseOf(animation: Animation): Course {
    const known = animations.get(animation)
    if (known) return known
    // An animation that is first seen now starts from 0 now, so `discoverVisuals` has to run soon
    // after anything that may create one.
    const course = { origin: now, offset: 0, rate: rateOf(animation), active: animation.playState !== "paused" }
    animations.set(animation, course)
    return course
  }

  // Uses the native setter, because the replaced one would take this for a wish of the page and
  // move the course.
  function holdAt(animation: Animation, time: number) {
    real.pauseAnimation.call(animation)
    real.animationTime?.set?.call(animation, time)
  }

  function takeOverAnimations() {
    replace(Element.prototype, "animate", function (this: Element, ...args: Parameters<Element["animate"]>) {
      const animation = real.animate.apply(this, args)
      // The native animation is held from here on, so its own state no longer tells whether it
      // should move; the course does.
      courseOf(animation).active = true
      holdAt(animation, 0)
      return animation
    })
    attempt("ANIMATION_TIME", "WAAPI 手动定位暂未接管；页面仍可预览。", () => {
      const setTime = real.animationTime!.set!
      function set(this: Animation, time: unknown) {
        // Without this, the next sync would put the animation back where the old course had it.
        Object.assign(courseOf(this), { offset: Number(time) || 0, origin: now })
        setTime.call(this, time)
      }
      Object.defineProperty(Animation.prototype, "currentTime", { ...real.animationTime, set })
    })
    replace(Animation.prototype, "pause", function (this: Animation) {
      const course = courseOf(this)
      // `timeOf` is worked out before the fields change, while the course still counts as active.
      Object.assign(course, { offset: timeOf(course), origin: now, active: false })
      real.pauseAnimation.call(this)
    })
    replace(Animation.prototype, "play", function (this: Animation) {
      Object.assign(courseOf(this), { origin: now, active: true })
      real.playAnimation.call(this)
      // The native `play` brings back a cancelled animation, which `syncAnimations` would skip as
      // idle; the pause leaves its movement to the clock.
      real.pauseAnimation.call(this)
    })
  }

  function takeOverMedia() {
    replace(HTMLMediaElement.prototype, "play", function (this: HTMLMediaElement) {
      discoverVisuals()
      // A medium outside the document has no course, and the change then goes to a throwaway
      // object.
      Object.assign(media.get(this) ?? {}, { active: true, origin: now, offset: this.currentTime || 0 })
      // The medium isn't really played: `syncMedium` moves its time, and the page's promise
      // resolves at once.
      return Promise.resolve()
    })
    replace(HTMLMediaElement.prototype, "pause", function (this: HTMLMediaElement) {
      Object.assign(media.get(this) ?? {}, { active: false })
      real.pauseMedium.call(this)
    })
  }

  /** The same address is not waited for again once it has let the clock down. */
  function expect<Thing>(arrival: Promise<Thing>, from: unknown = ""): Promise<Thing> {
    // `from` may be a request, a URL or a text. Without the query, an address that changes it at
    // each call is still recognised.
    const address = String((from as Request)?.url ?? from).split(/[?#]/)[0]
    if (givenUp.has(address)) return arrival
    const forget = () => void arriving.delete(settled)
    // Never rejects, so one failed load can't end the wait for the others; the page still gets the
    // original promise with its error.
    const settled: Promise<void> = arrival.then(forget, forget)
    arriving.set(settled, address)
    return arrival
  }

  const eventOf = (target: EventTarget, ...names: string[]) =>
    new Promise(done => {
      for (const name of names) target.addEventListener(name, done, { once: true })
    })

  /** A page that draws what it has loaded must find the clock where it stood when it asked, or a replay outruns it. */
  async function arrivals() {
    const since = real.now()
    while (arriving.size) {
      // The limit holds for the whole chain of loads, not for each of them.
      const left = ARRIVAL_WAIT_MS - (real.now() - since)
      if (left <= 0) {
        const [address] = arriving.values()
        // The viewer has the words.
        hint("LOAD_SLOW", address.slice(-200))
        // What is late is no longer waited for, now or on later requests, so one dead address
        // costs the full wait only once.
        for (const late of arriving.values()) givenUp.add(late)
        arriving.clear()
      } else {
        await Promise.race([Promise.all(arriving.keys()), realPause(left)])
        // The page may now ask for the next thing.
        await realPause()
      }
    }
    // Time spent waiting isn't played: after 800 ms of loading, playback goes on from the same
    // second instead of jumping ahead.
    anchor.real += real.now() - since
  }

  /** Such an address takes the scheme of the page, which its author takes for that of a site. */
  const secure = <Address>(address: Address) =>
    typeof address === "string" ? (address.replace(/^\s*\/\//, "https://") as Address) : address

  function takeOverLoading() {
    const { fetch } = page
    replace(page, "fetch", (request: RequestInfo | URL, options?: RequestInit) =>
      expect(fetch.call(page, secure(request), options), request),
    )
    const bodies: [object, string[]][] = [
      [Response.prototype, ["arrayBuffer", "blob", "bytes", "formData", "json", "text"]],
      [page, ["createImageBitmap"]],
    ]
    for (const [owner, names] of bodies) {
      for (const name of names) {
        const read = (owner as Record<string, Callback | undefined>)[name]
        // Not every browser has all of these methods.
        if (!read) continue
        replace(owner, name, function (this: Response | undefined, ...args: unknown[]) {
          return expect(read.apply(this, args) as Promise<unknown>, this?.url)
        })
      }
    }
    const { open, send } = XMLHttpRequest.prototype
    const addresses = new WeakMap<XMLHttpRequest, unknown>()
    replace(
      XMLHttpRequest.prototype,
      "open",
      function (this: XMLHttpRequest, method: string, address: string, ...rest: [boolean]) {
        addresses.set(this, address)
        // `rest` is spread so that a missing third argument stays missing: passed as undefined, it
        // would make the request synchronous.
        open.call(this, method, secure(address), ...rest)
      },
    )
    replace(XMLHttpRequest.prototype, "send", function (this: XMLHttpRequest, body?: XMLHttpRequestBodyInit) {
      // Listening starts before `send`, because a synchronous request ends within it. The wait is
      // entered only afterwards, so a `send` that throws leaves nothing behind in `arriving`.
      const end = eventOf(this, "loadend")
      send.call(this, body)
      void expect(end, addresses.get(this))
    })
  }

  function isOwnAddress(address: string) {
    if (/^(?:data|blob):/i.test(address) || !URL.canParse(address, document.baseURI)) return false
    return new URL(address, document.baseURI).origin === location.origin
  }

  /** The page has no origin: a canvas would take its own pictures for foreign ones. */
  function lendOrigin(element: HTMLImageElement | HTMLMediaElement, address: string) {
    const isOwn = isOwnAddress(address)
    if (isOwn && !element.hasAttribute("crossorigin")) {
      // Remembered, so that a later move to a foreign address takes back only what was lent here
      // and not what the page set itself.
      lentOrigin.add(element)
      element.crossOrigin = "anonymous"
    } else if (!isOwn && lentOrigin.delete(element)) element.crossOrigin = null
  }

  function takeOverAddress<Kind extends Element>(
    kind: Kind,
    name: "src" | "href",
    onSet?: (element: Kind, address: string) => void,
  ) {
    attempt(`CLOCK_PATCH_${name}`, `${name} 无法接管；仍可预览。`, () => {
      const own = Object.getOwnPropertyDescriptor(kind, name)!
      function set(this: Kind, value: unknown) {
        const address = secure(String(value))
        // Before the native setter, since `crossorigin` must be in place when the load begins.
        onSet?.(this, address)
        own.set!.call(this, address)
      }
      Object.defineProperty(kind, name, { ...own, set })
      const { setAttribute } = kind
      replace(kind, "setAttribute", function (this: Kind, attribute: string, value: string) {
        // Setting the attribute would start a load past the replaced property, so it takes the
        // same way.
        if (String(attribute).toLowerCase() === name) set.call(this, value)
        else setAttribute.call(this, attribute, value)
      })
    })
  }

  /** An image whose address is taken away again tells nobody. */
  async function endOfLoading(image: HTMLImageElement) {
    let isTold = false
    const told = eventOf(image, "load", "error").then(() => {
      isTold = true
    })
    // Waits before it looks: this begins before the new address is set, when `complete` still
    // speaks of the old picture. The look every 50 ms ends the wait for an image that fires no
    // event.
    do await Promise.race([told, realPause(50)])
    while (!isTold && !image.complete)
  }

  function takeOverAddresses() {
    takeOverAddress(HTMLScriptElement.prototype, "src")
    takeOverAddress(HTMLLinkElement.prototype, "href")
    takeOverAddress(HTMLMediaElement.prototype, "src", lendOrigin)
    takeOverAddress(HTMLImageElement.prototype, "src", (image, address) => {
      lendOrigin(image, address)
      // The others may never be loaded.
      if (!address || image.loading === "lazy" || image.ownerDocument !== document) return
      void expect(endOfLoading(image), address.slice(0, 1000))
    })
  }

  function inferDuration(seconds: unknown) {
    // The longest finding counts. Infinity and NaN fail the comparison and are ignored, like
    // anything over 86400 seconds.
    if (typeof seconds === "number" && seconds <= 86400) inferredDuration = Math.max(inferredDuration, seconds)
  }

  function syncAnimations() {
    // Without direct jumps there is no way back into a finished animation, so only those the
    // document still lists are kept.
    if (hasCalledBack) seenAnimations.clear()
    for (const animation of document.getAnimations()) seenAnimations.add(animation)
    for (const animation of seenAnimations) {
      // Pausing one that was cancelled would bring it back.
      if (animation.playState === "idle") continue
      attempt("ANIMATION_SYNC", "某个 CSS/WAAPI 动画暂未同步；页面仍可预览。", () => {
        // What moves from one state to the next says nothing about the whole.
        if (!(animation instanceof CSSTransition)) {
          inferDuration(Number(animation.effect?.getComputedTiming().endTime) / 1000)
        }
        const course = courseOf(animation)
        const rate = rateOf(animation)
        // The time so far is settled at the old rate first: 2000 ms at rate 1, then one second at
        // rate 2, gives 4000 and not 6000.
        if (rate !== course.rate) Object.assign(course, { offset: timeOf(course), origin: now, rate })
        holdAt(animation, timeOf(course))
      })
    }
  }

  const mediaElements = () => [...document.querySelectorAll<HTMLMediaElement>("audio, video")]

  function discoverVisuals() {
    try {
      // `totalDuration` may be missing or fail, which the empty catch allows for.
      inferDuration(page.gsap?.globalTimeline?.totalDuration())
    } catch {
      // Something else goes by that name.
    }
    syncAnimations()
    for (const svg of document.querySelectorAll("svg")) {
      attempt("SMIL_SYNC", "某个 SVG 动画暂未同步；页面仍可预览。", () => {
        svg.pauseAnimations()
        svg.setCurrentTime(now / 1000)
      })
    }
    for (const medium of mediaElements()) {
      if (media.has(medium)) continue
      const { currentTime, autoplay, paused, playbackRate } = medium
      // `play` sets a course only for media listed here. One that plays or would start by itself
      // counts as running from the moment it is found.
      media.set(medium, { origin: now, offset: currentTime || 0, active: autoplay || !paused, rate: playbackRate || 1 })
    }
  }

  function syncMedia() {
    const failed = () => hint("MEDIA_SYNC", "某个视频或音频暂未同步；检查素材是否加载完成。")
    // Each failure is caught by itself, so one broken medium doesn't keep the frame from waiting
    // for the others.
    return Promise.all(mediaElements().map(medium => syncMedium(medium).catch(failed)))
  }

  async function syncMedium(medium: HTMLMediaElement) {
    const course = media.get(medium)
    if (!course) return
    // Also for an inactive course, as the browser may have started the medium by itself.
    real.pauseMedium.call(medium)
    // Before its metadata has come, a medium has no length to reckon with; the next frame tries
    // again.
    if (!course.active || medium.readyState < 1) return
    const { duration, loop } = medium
    // Media count in seconds: 12.5 of them in a loop of 5 give 2.5, and without the loop the
    // medium stops at its end.
    const elapsed = course.offset + ((now - course.origin) / 1000) * course.rate
    const time =
      loop && duration > 0 ? elapsed % duration : clamp(elapsed, Number.isNaN(duration) ? Infinity : duration)
    if (Math.abs(medium.currentTime - time) >= 0.0001) medium.currentTime = time
    // Decoding every frame of a replay would take longer than playing it. The last ones may be drawn into a canvas.
    if (!medium.seeking || (seeking && now < target - 3 * STEP)) return
    // Ends with the seek or after `MEDIA_WAIT_MS`, whichever is first, so a stalled medium delays
    // a frame but can't stop the clock.
    await new Promise<void>(done => {
      const finish = () => {
        real.clear(patience)
        medium.removeEventListener("seeked", finish)
        done()
      }
      const patience = real.timeout(finish, MEDIA_WAIT_MS)
      medium.addEventListener("seeked", finish)
    })
  }

  async function invoke(callback: Callback, args: unknown[]) {
    hasCalledBack = true
    try {
      callback.apply(page, args)
    } catch (error) {
      hint("AUTHOR_CALLBACK", String((error as Error | null)?.message ?? error).slice(0, 500))
    }
    // Lets promise steps that the callback left behind begin before its animations and media are
    // looked for.
    await undefined
    // Before the next callback moves `now`, so that whatever this one has created starts at the
    // right moment.
    discoverVisuals()
  }

  function nextTimer(until: number): Timer | undefined {
    let first: Timer | undefined
    // In the order of their ids, so the older wins a tie.
    for (const timer of timers.values())
      if (timer.due <= until + TOLERANCE && !(first && first.due <= timer.due)) first = timer
    return first
  }

  async function advanceFrame(next: number) {
    // The next timer is looked up anew each time, because a callback may set or clear others that
    // fall within this frame.
    for (let fired = 1, timer = nextTimer(next); timer; fired++, timer = nextTimer(next)) {
      now = timer.due
      // Counted from the due time, so intervals don't drift, and done before the call, so that a
      // callback can still clear its own interval.
      if (timer.repeat) timer.due += timer.repeat
      else timers.delete(timer.id)
      await invoke(timer.callback, timer.args)
      if (fired % 100 === 0) await realPause()
    }
    now = next
    // Goes through a copy: what a callback requests waits for the next frame. `delete` returns
    // false for one that an earlier callback has just cancelled, which is then skipped.
    for (const [id, callback] of [...frameCallbacks]) if (frameCallbacks.delete(id)) await invoke(callback, [now])
    // Playback rests between frames and a replay doesn't: in both, a chain of awaits must end in the frame it began in.
    for (let turn = 0; turn < PROMISE_TURNS; turn++) await undefined
    // The first frame doesn't wait here; `boot` puts that wait at the head of `running`.
    if (ready) await arrivals()
    discoverVisuals()
    // During a seek the adapter is moved once, at the end of `seek`, instead of at every frame on
    // the way.
    if (!seeking) adapter.seek(now / 1000)
    await syncMedia()
  }

  async function advanceTo(destination: number, token: number) {
    let frames = 0
    let since = real.now()
    while (now < destination - TOLERANCE && token === version) {
      // Goes to the next frame or the destination, whichever is nearer: at 25 fps, from 50 ms to
      // 80.
      await advanceFrame(Math.min(destination, (frameOf(now) + 1) * STEP))
      // After 120 frames or 8 ms the browser gets a turn, in which a new command can arrive and
      // change `version`.
      if (++frames < 120 && real.now() - since < 8) continue
      report()
      await realPause()
      frames = 0
      since = real.now()
    }
  }

  const canSeekDirectly = () => !hasCalledBack && !timers.size && !frameCallbacks.size && adapter.canSeek()

  function setAnchor() {
    anchor = { real: real.now(), virtual: now }
  }

  async function seek(token: number) {
    // Read before the adapter moves, so that it speaks of the page as it stood.
    const isDirect = canSeekDirectly()
    if (adapter.seek(target / 1000) && isDirect) {
      now = target
      discoverVisuals()
      await syncMedia()
    } else if (target < now - TOLERANCE) reloadTo(target / 1000)
    else {
      await advanceTo(target, token)
      if (token === version) adapter.seek(target / 1000)
    }
    // A newer command, or the reload just asked for, owns `seeking` and `target` now.
    if (token !== version) return
    seeking = false
    now = target
    // Otherwise the time the seek took would be played as well.
    setAnchor()
  }

  async function run(token: number) {
    if (token !== version) return
    if (seeking) await seek(token)
    else if (playing) {
      // With an anchor at 1000 ms and 100 ms passed at 25 fps, 1100 falls in frame 27, so playback
      // goes to 1080. The end is taken exactly, since it may lie between two frames.
      const reached = anchor.virtual + Math.max(0, real.now() - anchor.real)
      await advanceTo(reached >= END ? END : frameOf(reached) * STEP, token)
    }
    if (reloading) return
    if (token === version && now >= END - TOLERANCE) playing = false
    report()
    // A command that came meanwhile has already scheduled its own run.
    if (token === version) schedule()
  }

  function schedule() {
    real.clear(pendingTick)
    if (!ready || !(playing || seeking)) return
    const token = version
    const tick = () => {
      // Appended to the chain, so two runs never overlap; the catch keeps the chain usable after
      // an error.
      running = running.then(() => run(token)).catch(page.reportError)
    }
    pendingTick = real.timeout(tick, seeking ? 0 : STEP)
  }

  const setFragment = (fragment: string) =>
    pageHistory.replaceState(pageHistory.state, "", location.href.split("#")[0] + fragment)

  function reloadTo(seconds: number) {
    // Stops a run in progress, which would otherwise go on moving a page that is about to leave.
    version++
    real.clear(pendingTick)
    seeking = reloading = true
    target = seconds * 1000
    report({ reloading, targetSeconds: seconds })
    // The page's own fragment stays in front of the marker, and an earlier marker is cut off.
    const own = location.hash.split(MARKER)[0] || "#"
    setFragment(own + MARKER + encodeURIComponent(JSON.stringify({ seconds, playing })))
    location.reload()
  }

  function readBoot() {
    const { hash } = location
    const at = hash.lastIndexOf(MARKER)
    if (at < 0) return
    attempt("RELOAD_STATE", "回跳状态无法恢复；可以重新拖动时间轴。", () => {
      // Taken out at once, so that page code running later finds its own fragment. At position 1
      // there was only the `#`, and nothing is kept.
      setFragment(at > 1 ? hash.slice(0, at) : "")
      const state = JSON.parse(decodeURIComponent(hash.slice(at + MARKER.length)))
      if (!Number.isFinite(state.seconds)) return
      target = clamp(state.seconds * 1000, END)
      // Only noted here; the `schedule` at the end of `boot` starts the seek.
      seeking = true
      playing = state.playing === true
    })
  }

  function onControl({ source, origin, data }: MessageEvent<Partial<ZrHtmlControl> | null>) {
    // Messages from other windows or origins, and other kinds of message, are ignored.
    if (source !== workbench || origin !== parentOrigin || data?.type !== "zr-html-control") return
    const { command, seconds } = data
    if (command === "seek" && Number.isFinite(seconds)) {
      target = clamp(seconds as number, durationSeconds) * 1000
      seeking = true
    } else if (command === "play" || command === "pause") {
      playing = command === "play"
      // Counting starts now; with the old anchor, the time spent paused would be played in one go.
      setAnchor()
    } else return
    // A page that is about to go hands the command on to the next one.
    if (reloading || (command === "seek" && target < now - TOLERANCE && !canSeekDirectly()))
      return reloadTo(target / 1000)
    // The run in progress stops after its frame. `seeking` stays set through a play or pause, so
    // the new run finishes an open seek.
    version++
    report()
    schedule()
  }

  function onKey(event: KeyboardEvent) {
    const { key, altKey, ctrlKey, metaKey, shiftKey } = event
    if ((key !== " " && key !== "ArrowLeft" && key !== "ArrowRight") || altKey || ctrlKey || metaKey || shiftKey) return
    const fields = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])'
    // Keys typed into a field belong to the page.
    if ((event.target as Element | null)?.closest?.(fields)) return
    event.preventDefault()
    // The key travels as an extra of the state message, so the parent window can act on it while
    // the page has the focus.
    report({ key })
  }

  /** A short animation would be over, and forgotten, while a slow script is still loading. */
  function holdWhileLoading() {
    if (ready) return
    syncAnimations()
    real.frame(holdWhileLoading)
  }

  /** Many pages begin once they and their fonts have loaded. That must be at second 0, however long it takes. */
  async function loaded() {
    if (document.readyState !== "complete") await new Promise(done => page.addEventListener("load", done))
    await document.fonts?.ready
    // One more real turn, in which the page's own handlers for these events can run.
    await realPause()
  }

  async function boot() {
    const { timeout, clear } = real
    // The adapter gets the real timers, since the virtual ones don't move yet. Its failure is
    // reported and doesn't stop the boot.
    await adapter.prepare?.({ timeout, clear, now: real.now, compositionNonce, runtime }).catch(page.reportError)
    await advanceFrame(0)
    // Becomes the head of the chain, so that the first run, even a seek after a reload, waits for
    // the page, though no longer than `LOAD_WAIT_MS` plus the wait in `arrivals`.
    running = Promise.race([loaded(), realPause(LOAD_WAIT_MS)])
      .then(arrivals)
      .then(() => {
        discoverVisuals()
        // Set again, so that the time spent loading isn't played.
        setAnchor()
      })
    // Only after `running` holds the wait, because `schedule` works from here on. Hints gathered
    // earlier go out with the report below.
    ready = true
    setAnchor()
    report()
    schedule()
  }

  closeWaysOut?.((_way, address) => hint("WAY_OUT", `隔离页不能打开其他页面或连接：${address.slice(0, 200)}`))
  readBoot()
  takeOverTime()
  takeOverChance()
  takeOverCallbacks()
  takeOverAnimations()
  takeOverMedia()
  takeOverLoading()
  takeOverAddresses()
  page.__zrUsed = () => [...used]
  page.addEventListener("message", onControl)
  page.addEventListener("keydown", onKey)
  real.frame(holdWhileLoading)
  // The first frame needs the parsed document. If that is already there, a real timeout still lets
  // the current script finish first.
  if (document.readyState === "loading") document.addEventListener("DOMContentLoaded", boot, { once: true })
  else real.timeout(boot, 0)
}
