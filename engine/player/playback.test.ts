/*
 * Checks the playback without a browser. A helper builds one with real events, logs what they tell
 * and drives step() with a made-up time, so minutes of film would take no real waiting. The tests
 * cover seeking, the end, the next entry point, loops and muting.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { createEvents, type PlayerEvent } from "./events.ts"
import { createPlayback, type PlaybackOptions } from "./playback.ts"

const FILM = { durationInFrames: 100, fps: 30, moveToBeginningWhenEnded: false }
const NAMES: PlayerEvent[] = ["play", "pause", "ended", "seeked", "mutechange"]

function player(options: Partial<PlaybackOptions> = {}) {
  const events = createEvents()
  const playback = createPlayback({ ...FILM, ...options }, events)
  const log: string[] = []
  // Each entry holds the frame at the moment of the event, which shows whether it was told before
  // or after a jump.
  for (const name of NAMES) events.add(name, () => log.push(`${name} ${playback.state().frame}`))
  let now = 0
  return {
    ...playback,
    events,
    /** What was told since the last call; what comes later is waited for. */
    told: async () => {
      // Events told by queueMicrotask were queued earlier than this continuation, so they are in
      // the log by now.
      await null
      return log.splice(0)
    },
    run(milliseconds: number) {
      const frames = [playback.state().frame]
      // Steps of 10 ms are shorter than a frame of 33 ms at 30 fps, so no frame is passed over.
      // The time goes on from one run to the next.
      for (const end = now + milliseconds; now < end; now += 10) {
        // No sound is heard, so the made-up time alone moves the film.
        playback.step(now, () => undefined)
        if (playback.state().frame !== frames.at(-1)) frames.push(playback.state().frame)
      }
      return frames
    },
  }
}

test("seeking pauses, tells a seek to the last frame as the end before it goes there, and can be followed by a start", async () => {
  const one = player()
  one.play()
  assert.deepEqual(await one.told(), ["play 0"])
  one.run(500)
  one.seekTo(40)
  assert.equal(one.state().playing, false)
  one.play()
  // The first entry is the pause, whose frame depends on the run before.
  assert.deepEqual((await one.told()).slice(1), ["seeked 40", "play 40"])
  one.pause()
  await one.told()

  let atOnce: string[] = []
  one.events.add("ended", () => (atOnce = [`ended ${one.state().frame}`]))
  one.seekTo(1000)
  // The end is told at once, while frame 40 still stands; 1000 is then held to 99.
  assert.deepEqual(atOnce, ["ended 40"])
  assert.equal(one.state().frame, 99)
  assert.deepEqual(await one.told(), ["ended 40", "seeked 99"])
})

test("a film plays every frame once, stays at its end and starts anew from there", async () => {
  const one = player()
  one.play()
  await one.told()
  // 100 frames last about 3.3 seconds, so the run goes well past the end.
  assert.deepEqual(
    one.run(5000),
    Array.from({ length: 100 }, (_, frame) => frame),
  )
  assert.deepEqual(await one.told(), ["pause 99", "ended 99"])
  one.play()
  assert.equal(one.state().frame, 0)
})

test("the next play begins where it was told to, unless the film is sought before", () => {
  const one = player()
  one.seekTo(55)
  one.playFrom(10)
  assert.equal(one.state().frame, 55)
  one.play()
  assert.equal(one.state().frame, 10)
  one.pause()
  one.play()
  // The entry point was used up by the first play, so this one goes on from the frame shown.
  assert.equal(one.state().frame, 10)
  one.playFrom(20)
  one.seekTo(70)
  one.play()
  assert.equal(one.state().frame, 70)
})

test("a loop stays between its first and last frame, also when they change while it plays", () => {
  const one = player({ inFrame: 20, outFrame: 24, loop: true })
  one.play()
  const frames = one.run(2000)
  assert.deepEqual(frames.slice(0, 7), [20, 21, 22, 23, 24, 20, 21])
  one.configure({ ...FILM, inFrame: 50, outFrame: 60, loop: true })
  // The first frame listed is where the old loop stood, outside the new one.
  const later = one.run(1000).slice(1)
  assert.ok(later.length > 20 && later.every(frame => frame >= 50 && frame <= 60), `${later}`)
})

test("a volume of 0 is mute", async () => {
  const one = player()
  one.setVolume(0)
  one.mute()
  assert.equal(one.isMuted(), true)
  one.unmute()
  assert.deepEqual([one.isMuted(), one.state().volume], [false, 1])
  // Volume 0 and unmuting each tell a change; mute() in between changes nothing that is heard.
  assert.deepEqual(await one.told(), ["mutechange 0", "mutechange 0"])
})
