/*
 * Brings the rendered hub to life through direct DOM work. Connecting a node, by click or by the
 * opening sequence, draws its wire, updates the count and starts an endless chain of feed rows,
 * while a separate loop moves a pulse along each wire. The map of wires is the shared state: it
 * decides what counts as connected, and the loop reads it afresh on each pass, so new wires join
 * in by themselves. Timers, frames and click clean-up go through the clock, which ties them to the
 * run of the demo.
 */
import { capitalize } from '@/foundation/text/words'
import type { DemoClock } from '../kit/use-demo'
import { HUB_NODES, HUB_SIZE, type HubNode } from './hub-nodes'

/**
 * Upper limit on the rows in the feed; the oldest one goes when a new one would exceed it.
 */
const FEED_ROWS = 5

/**
 * SVG shapes need their namespace: an element made with plain createElement would be an unknown
 * HTML element and draw nothing.
 */
function svgElement<Name extends 'path' | 'circle'>(name: Name, attributes: Record<string, string>) {
  const element = document.createElementNS('http://www.w3.org/2000/svg', name)
  for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, value)
  return element
}

function drawWire(layer: Element, { x, y, colour }: HubNode) {
  const [coreX, coreY] = [HUB_SIZE.width / 2, HUB_SIZE.height / 2]
  // Both control points share this middle x, so the curve leaves the node and reaches the core
  // horizontally. Stripe at (68, 55) gets (68 + 310) / 2 = 189, giving "M68 55 C189 55 189 210 310
  // 210".
  const bend = (x + coreX) / 2
  const path = svgElement('path', {
    d: `M${x} ${y} C${bend} ${y} ${bend} ${coreY} ${coreX} ${coreY}`,
    stroke: colour,
  })
  // Starts invisible and is appended after the path, so it is painted on top of the line.
  const pulse = svgElement('circle', { r: '3.5', fill: colour, opacity: '0' })
  layer.append(path, pulse)
  // The length stays in drawing units, as getPointAtLength expects them; just the CSS variable is
  // scaled. A layer 930 pixels wide gives a factor of 1.5, and one narrower than 620 keeps a
  // factor of 1.
  const length = path.getTotalLength()
  // Dashes of a non-scaling stroke are measured in screen pixels.
  path.style.setProperty('--length', String(length * Math.max(1, layer.clientWidth / HUB_SIZE.width)))
  // The starting phase comes from the position, so pulses are spread out yet the same on each run:
  // Stripe begins at (68 + 55) % 100 / 100 = 0.23 and PayPal at 0.33.
  return { path, pulse, length, phase: ((x + y) % 100) / 100 }
}

/**
 * The name in the row comes from key, not label, so the "Twilio + Resend" node is listed by its
 * key. The empty default covers a node without events, where the lookup yields undefined. Setting
 * textContent keeps a message as plain text, never parsed as HTML.
 */
function feedRow({ key, colour }: HubNode, message = '') {
  const part = (tag: string, textContent: string) =>
    Object.assign(document.createElement(tag), { textContent })
  const row = document.createElement('li')
  row.style.setProperty('--node', colour)
  row.append(
    part('b', capitalize(key)),
    part('time', new Date().toTimeString().slice(0, 8)),
    part('span', message),
  )
  return row
}

/** Connecting a node wires it to the core and starts its stream of sample events. */
export function startIntegrationHub(root: Element, clock: DemoClock): void {
  const layer = root.querySelector('.hub-wires')
  const feed = root.querySelector('.hub-feed')
  const count = root.querySelector('.hub-count')
  const buttons = root.querySelectorAll('.hub-node')
  // Keyed by the index that buttons and HUB_NODES share. An entry means connected, and entries are
  // not removed during a run.
  const wires = new Map<number, ReturnType<typeof drawWire>>()

  function showConnections() {
    if (count) count.textContent = `${wires.size} connected`
    for (const [index, button] of buttons.entries())
      button.setAttribute('aria-pressed', String(wires.has(index)))
  }
  // Events repeat in order once the list is used up. Each call adds one row at the top and then
  // drops the sixth, so the feed never grows past its limit.
  function stream(node: HubNode, emitted: number) {
    feed?.prepend(feedRow(node, node.events[emitted % node.events.length]))
    feed?.children[FEED_ROWS]?.remove()
    // Varies the gap without randomness, between 2,200 and 3,599: the first waits are 2,747, 3,294
    // and 2,441. Each call schedules its successor, which keeps one chain per connected node.
    clock.after(2200 + ((547 * (emitted + 1)) % 1400), () => stream(node, emitted + 1))
  }
  function connect(index: number) {
    const node = HUB_NODES[index]
    // A repeated connect is ignored, so a click before the opening sequence reaches the same node
    // does not start a second wire and stream.
    if (!layer || !node || wires.has(index)) return
    // Stored before the display is refreshed, because the count and the pressed states are read
    // from this map.
    wires.set(index, drawWire(layer, node))
    showConnections()
    stream(node, 0)
  }
  function movePulses() {
    for (const wire of wires.values()) {
      // One trip from node to core takes about 167 passes (1 / 0.006), after which the remainder
      // wraps the pulse back to the node.
      wire.phase = (wire.phase + 0.006) % 1
      const { x, y } = wire.path.getPointAtLength(wire.length * wire.phase)
      wire.pulse.setAttribute('transform', `translate(${x} ${y})`)
      // The sine fades the pulse in and out: 0 at both ends, 0.71 a quarter of the way along and 1
      // in the middle, so the jump back to the start goes unseen.
      wire.pulse.setAttribute('opacity', Math.sin(Math.PI * wire.phase).toFixed(2))
    }
    clock.frame(movePulses)
  }

  // A restart begins from a clean hub.
  layer?.replaceChildren()
  feed?.replaceChildren()
  // With an empty map this writes "0 connected" and sets each button to not pressed, which also
  // resets what an earlier run left behind.
  showConnections()
  for (const [index, button] of buttons.entries()) {
    const onClick = () => connect(index)
    button.addEventListener('click', onClick)
    // The same function reference is needed for removal. A listener left from an earlier run would
    // still connect through that run's own map and draw a second wire.
    clock.onStop(() => button.removeEventListener('click', onClick))
  }
  // With reduced motion the first node is connected at once and the pulse loop is not started, so
  // the pulses keep their initial opacity of 0. Otherwise indexes 0 and 2 follow one after the
  // other.
  if (clock.reduced) connect(0)
  else {
    movePulses()
    clock.after(600, () => connect(0))
    clock.after(1500, () => connect(2))
  }
}
