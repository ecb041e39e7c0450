// The city's shaders. Windows, wireframe and traffic follow from hashes and the state's numbers; there is no texture.
// They mix linear light. Written as it is, it would leave a night without forms, and fully converted a grey one.

/** How light becomes brightness on the screen. */
export const TONE = 0.58

/**
 * `aLocal` is the place in the unit box, -0.5 to 0.5 across and 0 to 1 up, while `position` goes
 * straight through the matrices and so must already have the building's size and place. Normal,
 * size and info are flat because the fragment shader feeds them to hashes: the smallest rounding
 * between corners could change a window in the middle of a wall. The camera looks down negative z,
 * so the minus makes depth positive.
 */
export const BLD_VERT = `
attribute vec3 aLocal, aSize;
attribute vec4 aInfo;
varying vec3 vLocal;
flat varying vec3 vNormal, vSize;
flat varying vec4 vInfo;
varying float vDepth;
void main() {
  vLocal = aLocal; vNormal = normal; vSize = aSize; vInfo = aInfo;
  vec4 view = modelViewMatrix * vec4(position, 1.0);
  vDepth = -view.z;
  gl_Position = projectionMatrix * view;
}`

/**
 * Each window is a cell of 1.35 by 1.8 units, and hashes of cell, wall and building decide its
 * light, so it stays the same in every frame. With a `bias` of 0.5 and `uLit` at 1, 51 per cent
 * are lit, but under 8 on a dark floor. The test for a share above 0 is needed because `step`
 * gives 1 for equal values. Far away, 0.3 stands in for the pane's part of its cell, 0.56 × 0.52.
 * A building turns solid over a seventh of the radius: `dist` 0.5 with `uSolidR` 0.55 is 0.35
 * solid.
 */
export const BLD_FRAG = `
uniform float uBeat, uLit, uWave, uSolidR, uReveal, uScan, uFlicker, uPulse, uExposure, uFogD;
uniform vec3 uWallTop, uWallBot, uRoof, uWin, uWinAcc, uWinOff, uEdge, uFog, uScanC;
varying vec3 vLocal;
flat varying vec3 vNormal, vSize;
flat varying vec4 vInfo;
varying float vDepth;

float hash(float x, float y, float z) {
  vec3 p = fract(vec3(x, y, z) * vec3(0.1031, 0.1030, 0.0973));
  p += dot(p, p.yxz + 33.33);
  return fract((p.x + p.y) * p.z);
}

void main() {
  float id = vInfo.x, dist = vInfo.y, bias = vInfo.z, top = vSize.y;
  if (dist > uReveal) discard;

  // u runs across a wall and v up it, in world units.
  float roof = step(0.5, vNormal.y), wall = 1.0 - roof;
  bool facesX = abs(vNormal.x) > 0.5;
  float width = facesX ? vSize.z : vSize.x;
  float u = ((facesX ? vLocal.z : vLocal.x) + 0.5) * width;
  float v = vLocal.y * top;
  float toSide = min(u, width - u);

  float e = min(toSide, roof > 0.5 ? (0.5 - abs(vLocal.z)) * vSize.z : min(v, top - v));
  float edge = 1.0 - smoothstep(0.5, 1.7, e / max(fwidth(e), 1e-5));
  float toFloor = abs(fract(v / 4.0 + 0.5) - 0.5) * 4.0;
  float floorLine = wall * (1.0 - smoothstep(0.0, 1.3, toFloor / max(fwidth(v), 1e-5)));
  float wire = clamp(edge + 0.08 * floorLine, 0.0, 1.0) * 0.8 * step(v, uScan);
  float scanGlow = wall * exp(-1.4 * abs(v - uScan)) * step(uScan, top + 0.6);
  float solid = clamp((uSolidR - dist) * 7.0, 0.0, 1.0);

  float sun = max(0.0, dot(vNormal, normalize(vec3(0.62, 0.0, 0.78))));
  float shade = roof > 0.5 ? 1.08 : 0.72 + 0.34 * sun + 0.1 * step(0.5, -vNormal.x);
  vec3 surface = (roof > 0.5 ? uRoof : mix(uWallBot, uWallTop, pow(clamp(v / 64.0, 1e-5, 1.0), 0.8))) * shade;

  vec2 grid = vec2(u / 1.35, (v - 1.2) / 1.8), cell = floor(grid), inCell = grid - cell;
  float storeys = wall * step(1.2, v);
  float pane = step(0.22, inCell.x) * step(inCell.x, 0.78) * step(0.28, inCell.y) * step(inCell.y, 0.8);
  pane *= storeys * step(v, top - 1.0) * step(0.6, toSide);

  float face = 3.0 * vNormal.x + 7.0 * vNormal.z;
  float hA = hash(cell.x + 17.3 * face, cell.y, 911.0 * id);
  float hB = hash(1.7 * cell.y, cell.x + face, 331.0 * id + 5.0);
  float density = 0.26 + 0.5 * bias;
  float darkFloor = step(0.78, hash(cell.y, 53.0 * id, face));
  float on = clamp((uWave - dist) * 5.0, 0.0, 1.0);
  float share = density * (1.0 - 0.85 * darkFloor) * uLit * on;
  float lit = share > 0.0 ? step(hA, share) : 0.0;
  float blink = step(0.5, hash(97.0 * hB, floor(2.0 * uBeat + 4.0 * hB), 3.0));
  lit = mix(lit, blink * on, uFlicker * step(0.86, hB));
  vec3 light = hash(cell.x, 3.1 * cell.y + face, 77.0 * id) < 0.07 ? uWinAcc : uWin * (0.55 + 0.45 * hB);

  // Windows of a pixel or two would shimmer: they fade to their mean.
  float aa = clamp((fwidth(grid.x) + fwidth(grid.y) - 0.35) / 0.7, 0.0, 1.0);
  float litCover = mix(pane * lit, density * 0.58 * uLit * on * 0.3 * storeys, aa);
  float offCover = mix(pane * (1.0 - lit), 0.2 * wall, aa);
  light = mix(light, uWin * 0.8, aa);

  surface = mix(surface, uWinOff, 0.5 * offCover);
  surface = mix(surface, light * uExposure * (1.0 + 0.6 * uPulse), litCover);
  surface += uEdge * edge * (roof > 0.5 ? 0.16 : 0.1);

  vec3 color = mix(mix(uEdge, surface, solid), uScanC, scanGlow * 0.9 * (1.0 - solid));
  float alpha = mix(wire * (0.35 + 0.65 * exp(-0.0016 * vDepth)), 1.0, solid);
  alpha = max(alpha, scanGlow * 0.85 * (1.0 - solid));
  if (alpha < 0.01) discard;

  float fog = (1.0 - exp(-pow(vDepth * uFogD, 1.3))) * (1.0 - 0.6 * litCover);
  gl_FragColor = vec4(mix(color, uFog, fog * mix(0.3, 1.0, solid)), alpha);
  gl_FragColor.rgb = pow(gl_FragColor.rgb, vec3(${TONE}));
}`

/**
 * The ground's pattern is measured in world units from the city's centre, so the model matrix is
 * applied first and the place kept before the view matrix. World z arrives in the fragment shader
 * as `vWorld.y`.
 */
export const GND_VERT = `
varying vec2 vWorld;
varying float vDepth;
void main() {
  vec4 world = modelMatrix * vec4(position, 1.0), view = viewMatrix * world;
  vWorld = world.xz;
  vDepth = -view.z;
  gl_Position = projectionMatrix * view;
}`

/**
 * The grid repeats the model's numbers by hand: 12 is `CELL`, 34 `GN`, 204 `EXT`, and 16 to 18 the
 * two columns that `plot` leaves empty. Change them together, or roads run under houses. At x = 25
 * the nearest road is number 19, 1 unit away, on its positive side. Cars are a repeating pulse
 * along the road, and the whole part of `sZ` or `sA` numbers them, so a car keeps its colour as it
 * drives. The scan ring ends once `uReveal` passes 1.45. Fog follows the buildings' formula, so
 * both fade alike.
 */
export const GND_FRAG = `
uniform float uPhase, uReveal, uSolidR, uTrafficOn, uPulse, uFogD;
uniform vec3 uGround, uRoad, uLine, uTraffic, uTrafficAcc, uFog, uScanC;
varying vec2 vWorld;
varying float vDepth;

float hash(float p) {
  p = fract(p * 0.1031);
  p *= p + 33.33;
  return fract(p * 2.0 * p);
}

float car(float s, float rise, float from, float to) {
  return smoothstep(0.0, rise, fract(s)) * (1.0 - smoothstep(from, to, fract(s)));
}

void main() {
  float x = vWorld.x, z = vWorld.y, r = length(vWorld) / 204.0;
  vec2 q = vWorld / 12.0 + 17.0;
  float inCity = step(r, 1.42) * step(0.0, min(q.x, q.y)) * step(max(q.x, q.y), 34.0);
  float avenue = step(16.0, q.x) * step(q.x, 18.0);
  // The nearest road on each axis, the way from its middle, and the direction in which that side drives.
  vec2 lane = floor(q + 0.5), off = (q - lane) * 12.0, way = sign(off);
  float road = max(avenue, step(min(abs(off.x), abs(off.y)), 1.7));
  float solid = clamp((uSolidR - r) * 7.0, 0.0, 1.0);

  vec2 lines = 1.0 - smoothstep(0.0, 1.6, abs(q - lane) / max(fwidth(q), 1e-5));
  vec3 color = mix(uGround, uRoad, road * solid * inCity);
  color = mix(color, uLine, 0.32 * max(lines.x, lines.y) * step(r, uReveal) * (1.0 - solid) * inCity);

  vec2 band = (1.0 - smoothstep(0.12, 0.32, abs(abs(off) - 0.8))) * (1.0 - avenue);
  float sZ = 0.045 * z + way.x * 1.3 * uPhase + 9.0 * hash(7.1 * lane.x + way.x);
  float sX = 0.045 * x + way.y * 1.1 * uPhase + 9.0 * hash(3.7 * lane.y + way.y);
  float avenueLane = sign(x) * (abs(x) < 6.0 ? 3.0 : 9.0);
  float sA = 0.035 * z + sign(x) * 1.6 * uPhase + 0.31 * avenueLane;
  float alongZ = band.x * car(sZ, 0.04, 0.07, 0.13);
  float alongX = band.y * car(sX, 0.04, 0.07, 0.13);
  float onAvenue = avenue * (1.0 - smoothstep(0.15, 0.4, abs(x - avenueLane))) * car(sA, 0.03, 0.1, 0.18);
  float accent = step(1e-4, alongZ) * step(0.82, hash(floor(sZ) + 13.0 * lane.x));
  accent += avenue * step(0.7, hash(floor(sA) + avenueLane));
  float cars = min(1.0, alongZ + alongX + onAvenue) * uTrafficOn * solid * inCity;
  color = mix(color, mix(uTraffic, uTrafficAcc, accent) * (1.0 + 0.5 * uPulse), cars);

  float dash = (1.0 - smoothstep(0.1, 0.25, abs(x))) * step(0.5, fract(0.05 * z));
  color = mix(color, uLine, 0.25 * dash * solid * inCity);
  color = mix(color, uScanC, 0.8 * exp(-60.0 * abs(r - uReveal)) * (1.0 - solid) * step(uReveal, 1.45));

  gl_FragColor = vec4(mix(color, uFog, 1.0 - exp(-pow(vDepth * uFogD, 1.3))), 1.0);
  gl_FragColor.rgb = pow(gl_FragColor.rgb, vec3(${TONE}));
}`

/**
 * Hands on the quad's own coordinates, from which `MOON_FRAG` measures the distance to the middle.
 */
export const GLOW_VERT = `
varying vec2 vUv;
void main() {
  vUv = uv;
  gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
}`

/**
 * `r` is 0 in the middle and 1 where the circle touches the quad's sides. The halo is brought to 0
 * by then, or the square would show against the sky. It counts only where the disk does not cover,
 * so alpha stays within `uAlpha`: full in the middle, about 0.16 of it at r = 0.5. The colour goes
 * out as given, without the `TONE` curve of the other two.
 */
export const MOON_FRAG = `
uniform vec3 uColor;
uniform float uAlpha;
varying vec2 vUv;
void main() {
  float r = 2.0 * length(vUv - 0.5);
  float disk = 1.0 - smoothstep(0.15, 0.162, r);
  float halo = (0.55 * exp(-4.0 * r) + 0.18 * exp(-1.6 * r)) * (1.0 - smoothstep(0.7, 1.0, r));
  float alpha = (disk + halo * (1.0 - disk)) * uAlpha;
  if (alpha < 0.003) discard;
  gl_FragColor = vec4(uColor, alpha);
}`
