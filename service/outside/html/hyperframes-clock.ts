// How the clock sets a HyperFrames player, or the timelines that a page registered, to a second.

type Hint = (code: string, detail: string) => void

/** The pinned runtime, and the digest without which it is never loaded. */
export type HyperframesRuntime = { runtimeUrl: string; integrity: string }

/** The timers and the time are the browser's own. */
type AdapterSetup = {
  timeout(action: () => void, ms: number): unknown
  clear(handle: number): void
  /**
   * In milliseconds, the same unit as `timeout`, because `prepare` adds its waiting limit to a
   * reading and compares later readings with the sum.
   */
  now(): number
  compositionNonce?: string
  runtime?: HyperframesRuntime
}

type TimelineAdapter = {
  prepare?(setup: AdapterSetup): Promise<void>
  canSeek(): boolean
  seek(seconds: number): boolean
}

/**
 * All operations are optional since the page's own scripts fill the registry; `isUsable` asks for
 * at least one of the two that can set a time.
 */
type Timeline = { [operation in "seek" | "totalTime" | "pause"]?: (seconds?: number, quiet?: boolean) => unknown }

type CompositionWindow = Window & {
  __player?: { renderSeek?(seconds: number): void }
  __renderReady?: boolean
  __timelines?: Map<string, Timeline> | Record<string, Timeline>
}

export function createHyperframesClock(page: CompositionWindow, hint: Hint): TimelineAdapter {
  const READY_WITHIN_MS = 12_000
  const POLL_MS = 20
  // Asked afresh on each call, never remembered. A player that exists but has not reported ready
  // counts as absent, so until then seeking goes to the registered timelines.
  const hasPlayer = () => typeof page.__player?.renderSeek === "function" && page.__renderReady === true
  const isUsable = (timeline?: Timeline) =>
    typeof timeline?.seek === "function" || typeof timeline?.totalTime === "function"

  // The set drops repeats: one timeline registered under two names is moved once. A registry that
  // throws while being read gives an empty list and a hint, which `canSeek` and `seek` both turn
  // into false.
  function timelines(): Timeline[] {
    try {
      const registry = page.__timelines ?? {}
      // `page` may be a different window from the one this code runs in, and a Map made there
      // would fail an `instanceof` test here.
      const isMap = Object.prototype.toString.call(registry) === "[object Map]"
      return [...new Set<Timeline>(isMap ? (registry as Map<string, Timeline>).values() : Object.values(registry))]
    } catch {
      hint("HYPERFRAMES_REGISTRY", "时间线注册表暂不可读；页面仍按原时钟预览。")
      return []
    }
  }

  /** The runtime mounts the inline scripts of child compositions through elements of its own making. */
  function signScripts(nonce: string) {
    // `createElement` works only with its document as receiver, and the replacement below still
    // needs the original.
    const { document } = page
    const create = document.createElement.bind(document)
    document.createElement = (tag: string, options?: ElementCreationOptions) => {
      const element = create(tag, options)
      // The nonce has to be on the element before it is inserted, because the content security
      // policy is checked when the script is about to run.
      if (String(tag).toLowerCase() === "script") element.nonce = nonce
      return element
    }
  }

  function reportFailures() {
    const fetch = page.fetch?.bind(page)
    page.fetch = async (request, options) => {
      // A Request carries `url`; strings and URL objects do not, and are turned into text instead.
      const address = (request as Request)?.url ?? String(request)
      const code = `HYPERFRAMES_RESOURCE_${address}`
      try {
        const answer = await fetch(request, options)
        // `fetch` resolves for answers such as 404 too, so the catch below would not see them. The
        // answer still goes back to the caller unchanged.
        if (!answer.ok) hint(code, `子合成或资源取不到（HTTP ${answer.status}）：${address}`)
        return answer
      } catch (error) {
        hint(code, `子合成或资源加载失败：${address}；请检查文件是否存在、网络是否可用。`)
        throw error
      }
    }
    const onError = ({ message, target }: ErrorEvent) => {
      const address = (target as HTMLScriptElement | null)?.src
      if (message) hint("HYPERFRAMES_SCRIPT", `工程脚本执行失败：${message}`)
      else if (address) hint(`HYPERFRAMES_RESOURCE_${address}`, `工程脚本取不到：${address}`)
    }
    // Load errors of elements do not bubble, so only a capturing listener on the window hears
    // them. Those events carry no message, which is how `onError` tells them from exceptions
    // thrown by scripts.
    page.addEventListener("error", onError, true)
  }

  /** Answers whether the runtime may still come. */
  function loadRuntime(runtime?: HyperframesRuntime): () => boolean {
    let isComing = true
    const giveUp = () => {
      isComing = false
      hint("HYPERFRAMES_RUNTIME", "HyperFrames 预览运行时取不到；请检查网络后重新打开。当前画面可能不完整。")
    }
    // Without both address and digest nothing is requested, and the wait in `prepare` ends at its
    // first check instead of lasting twelve seconds.
    if (runtime?.runtimeUrl && runtime.integrity) {
      const script = page.document.createElement("script")
      const { runtimeUrl: src, integrity } = runtime
      // All properties are assigned before the element is appended, so the digest is in force when
      // loading starts.
      page.document.head.appendChild(
        Object.assign(script, { integrity, crossOrigin: "anonymous", onerror: giveUp, src }),
      )
    } else giveUp()
    return () => isComing
  }

  function setTimeline(timeline: Timeline, seconds: number): boolean {
    try {
      if (isUsable(timeline)) {
        // Paused first, or the timeline would run on by itself from the second it is set to.
        if (typeof timeline.pause === "function") timeline.pause()
        if (typeof timeline.seek === "function") timeline.seek(seconds, true)
        else timeline.totalTime?.(seconds, true)
        return true
      }
    } catch {
      // Told below, like one that cannot be set at all.
    }
    hint("HYPERFRAMES_SEEK", "某条注册时间线暂不可定位；其余时间线与页面仍可预览。")
    return false
  }

  return {
    // Pages without composition markup return before anything of theirs is patched. Running out of
    // time rejects nothing: it leaves a hint, and `canSeek` then decides by the registered
    // timelines.
    async prepare({ timeout, now, compositionNonce, runtime }) {
      const has = (selector: string) => Boolean(page.document.querySelector(selector))
      if (!has("[data-composition-id]")) return
      if (!has("[data-composition-src]") && !has(".clip[data-start]") && !page.__player) return
      // Signing and failure reporting come before `loadRuntime`, so that they cover the runtime's
      // own script element and whatever it loads afterwards.
      if (compositionNonce) signScripts(compositionNonce)
      reportFailures()
      // A player or runtime script that the page brought itself gives no signal of failure here,
      // so it is waited for until the deadline.
      const mayCome = page.__player || has('script[src*="hyperframe.runtime"]') ? () => true : loadRuntime(runtime)
      const deadline = now() + READY_WITHIN_MS
      while (!hasPlayer() && mayCome() && now() < deadline) await new Promise<void>(done => timeout(done, POLL_MS))
      if (hasPlayer()) return
      const detail =
        "HyperFrames 尚未完成子合成或时间轴加载；请检查缺失文件、脚本与网络后重新打开。当前画面可能不完整。"
      hint("HYPERFRAMES_READY", detail)
    },

    canSeek() {
      if (hasPlayer()) return true
      const registered = timelines()
      // `every` is true for an empty list, hence the length test: a page that registered nothing
      // cannot be sought.
      return registered.length > 0 && registered.every(isUsable)
    },

    seek(seconds) {
      if (!hasPlayer()) {
        // All timelines are set before the results are judged. Testing them directly with `every`
        // would stop at the first failure and leave the rest at the old second.
        const results = timelines().map(timeline => setTimeline(timeline, seconds))
        return results.length > 0 && results.every(Boolean)
      }
      try {
        page.__player?.renderSeek?.(seconds)
        return true
      } catch {
        hint("HYPERFRAMES_SEEK", "HyperFrames 时间轴定位失败；当前画面可能不完整。")
        return false
      }
    },
  }
}
