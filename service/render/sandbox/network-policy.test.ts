import assert from "node:assert/strict"
import { test } from "node:test"
import {
  externalResourceCsp,
  isAllowedExternalHttpsUrl,
  isAllowedExternalRequest,
  isExternalRemotionProject,
} from "./network-policy.ts"

test("a policy is widened by public HTTPS where it names a resource, and nowhere else", () => {
  assert.equal(
    externalResourceCsp("default-src 'none'; img-src 'self' data:;connect-src 'none'; frame-src 'none'"),
    "default-src 'none'; img-src 'self' data: https:; connect-src 'self' https:; frame-src 'none'",
  )
  const wide = externalResourceCsp("script-src 'none'; connect-src 'none'")
  assert.equal(externalResourceCsp(wide), wide)
})

test("only public HTTPS addresses are let out", () => {
  const refused = [
    ...["localhost", "a.localhost.", "printer.local", "local", "127.0.0.1", "2130706433", "0x7f.1", "0.0.0.0"],
    ...["10.1.2.3", "172.31.0.1", "192.168.1.1", "169.254.1.1", "[::]", "[::1]", "[::ffff:127.0.0.1]"],
    ...["[::ffff:c0a8:1]", "[fd00::1]", "[fe80::1]", "user:secret@example.com"],
  ]
  for (const host of refused) assert.equal(isAllowedExternalHttpsUrl(`https://${host}/a.png`), false, host)
  for (const host of ["172.32.0.1", "100.64.0.1", "fd-design.com", "notlocal", "[2606:4700::1]", "例子.com"]) {
    assert.equal(isAllowedExternalHttpsUrl(`https://${host}/a.png`), true, host)
  }
  assert.equal(isAllowedExternalHttpsUrl("http://example.com/"), false)
  assert.equal(isAllowedExternalHttpsUrl("no address"), false)

  const own = ["http://127.0.0.1:4000"]
  assert.equal(isAllowedExternalRequest("http://127.0.0.1:4000/page", own), true)
  assert.equal(isAllowedExternalRequest("http://127.0.0.1:4001/page", own), false)
  assert.equal(isAllowedExternalRequest("https://example.com/", own), true)
})

test("one own scene keeps a film offline", () => {
  const external = { kind: "remotion" }
  assert.equal(isExternalRemotionProject({ external, scenes: [{ external }] }), true)
  assert.equal(isExternalRemotionProject({ external, scenes: [{ external }, {}] }), false)
  assert.equal(isExternalRemotionProject({ external, scenes: [] }), false)
  assert.equal(isExternalRemotionProject({ scenes: [{ external }] }), false)
})
