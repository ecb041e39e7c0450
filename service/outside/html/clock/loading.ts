// Whatever the page loads is waited for, and comes from where its author meant it to come from.
import { eventOf, expect } from "./arrivals.ts"
import type { Callback } from "./callbacks.ts"
import { PageUrl, page, realPause } from "./real-page.ts"
import { attempt, replace } from "./take-over.ts"

/**
 * Elements that got their crossorigin attribute here. Only from these is it taken back when a
 * foreign address follows; one the author wrote stays.
 */
const lentOrigin = new WeakSet<Element>()

/** Such an address takes the scheme of the page, which its author takes for that of a site. */
const secure = <Address>(address: Address) =>
  typeof address === "string" ? (address.replace(/^\s*\/\//, "https://") as Address) : address

export function takeOverLoading() {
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
      // What the browser lacks stays missing, so a page that tests for it still gets a true
      // answer.
      if (!read) continue
      // A function with its own `this`, because the body is read from the Response it is called
      // on. createImageBitmap may be called bare, hence the optional url.
      replace(owner, name, function (this: Response | undefined, ...args: unknown[]) {
        return expect(read.apply(this, args) as Promise<unknown>, this?.url)
      })
    }
  }
  const { open, send } = XMLHttpRequest.prototype
  // send is not told the address, so open leaves it here under the request.
  const addresses = new WeakMap<XMLHttpRequest, unknown>()
  replace(
    XMLHttpRequest.prototype,
    "open",
    function (this: XMLHttpRequest, method: string, address: string, ...rest: [boolean]) {
      addresses.set(this, address)
      open.call(this, method, secure(address), ...rest)
    },
  )
  replace(XMLHttpRequest.prototype, "send", function (this: XMLHttpRequest, body?: XMLHttpRequestBodyInit) {
    // Listens before sending, since a synchronous request ends inside send. If send throws, expect
    // is not reached and the film does not wait for a request that never left.
    const end = eventOf(this, "loadend")
    send.call(this, body)
    void expect(end, addresses.get(this))
  })
}

function isOwnAddress(address: string) {
  // An address that does not parse must be turned away first, as the constructor in the next step
  // would throw on it.
  if (/^(?:data|blob):/i.test(address) || !PageUrl.canParse(address, document.baseURI)) return false
  return new PageUrl(address, document.baseURI).origin === location.origin
}

/** The page has no origin: a canvas would take its own pictures for foreign ones. */
function lendOrigin(element: HTMLImageElement | HTMLMediaElement, address: string) {
  const isOwn = isOwnAddress(address)
  if (isOwn && !element.hasAttribute("crossorigin")) {
    lentOrigin.add(element)
    element.crossOrigin = "anonymous"
  } else if (!isOwn && lentOrigin.delete(element)) element.crossOrigin = null
}

/**
 * Takes over both ways to set an address, the property and setAttribute. If the browser has no
 * such property, the error inside becomes a hint and the kind stays as it was.
 */
function takeOverAddress<Kind extends Element>(
  kind: Kind,
  name: "src" | "href",
  onSet?: (element: Kind, address: string) => void,
) {
  attempt(`CLOCK_PATCH_${name}`, `${name} 无法接管；仍可预览。`, () => {
    const own = Object.getOwnPropertyDescriptor(kind, name)!
    function set(this: Kind, value: unknown) {
      const address = secure(String(value))
      // Runs before the browser learns the address, so a lent crossorigin already holds for the
      // request that the address starts.
      onSet?.(this, address)
      own.set!.call(this, address)
    }
    Object.defineProperty(kind, name, { ...own, set })
    const { setAttribute } = kind
    // Defined on this kind's own prototype, so other elements keep the inherited setAttribute. The
    // name is compared in lower case: "SRC" goes the same way as "src".
    replace(kind, "setAttribute", function (this: Kind, attribute: string, value: string) {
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
  // Waits before it looks. It is called before the new address is set, when `complete` may still
  // speak of the old one. After that it looks every 50 ms, which catches an image that gets
  // neither event.
  do await Promise.race([told, realPause(50)])
  while (!isTold && !image.complete)
}

export function takeOverAddresses() {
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
