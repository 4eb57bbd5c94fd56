import { nestsTooDeep } from '../json.ts'

/** A text frame, as the protocol orders it: who joined, the message's own number, where, what, with what. */
export type Message = [
  joinRef: string | null,
  ref: string | null,
  topic: string,
  event: string,
  payload: unknown,
]

/** A broadcast travels as bytes: a head of lengths, the names, then the payload untouched. */
export interface Broadcast {
  joinRef: string
  ref: string
  topic: string
  event: string
  /** 1 for JSON, 0 for bytes. */
  encoding: number
  payload: Uint8Array
}

const PUSHED = 3
const DELIVERED = 4

export function readMessage(text: string): Message | null {
  if (nestsTooDeep(text)) return null
  try {
    const parts: unknown = JSON.parse(text)
    if (!Array.isArray(parts) || typeof parts[2] !== 'string' || typeof parts[3] !== 'string') return null
    const ref = (value: unknown) => (typeof value === 'string' ? value : null)
    return [ref(parts[0]), ref(parts[1]), parts[2], parts[3], parts[4]]
  } catch {
    return null
  }
}

export function readBroadcast(frame: Uint8Array): Broadcast | null {
  const [kind, joinRef = 0, ref = 0, topic = 0, event = 0, metadata = 0, encoding = 0] = frame
  if (kind !== PUSHED || frame.length < 7 + joinRef + ref + topic + event + metadata) return null
  let at = 7
  const next = (length: number) => {
    at += length
    return Buffer.from(frame.subarray(at - length, at)).toString()
  }
  const names = { joinRef: next(joinRef), ref: next(ref), topic: next(topic), event: next(event) }
  return { ...names, encoding, payload: frame.subarray(at + metadata) }
}

export function broadcastFrame(message: Omit<Broadcast, 'joinRef' | 'ref'>): Uint8Array {
  const topic = Buffer.from(message.topic)
  const event = Buffer.from(message.event)
  return Buffer.concat([
    Buffer.from([DELIVERED, topic.length, event.length, 0, message.encoding]),
    topic,
    event,
    message.payload,
  ])
}
