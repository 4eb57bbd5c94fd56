import type { Context } from 'hono'

const LOOPBACK = /^(::1|(::ffff:)?127\.[\d.]+)$/

function remoteAddress(env: unknown): string | undefined {
  const { incoming } = (env ?? {}) as { incoming?: { socket?: { remoteAddress?: string } } }
  return incoming?.socket?.remoteAddress
}

/** Whether the request comes from this machine itself, and not through a proxy on it. */
export function isLocal(context: Context): boolean {
  const address = remoteAddress(context.env)
  return !!address && LOOPBACK.test(address) && !context.req.header('x-forwarded-for')
}

/** The client's IP address. A forwarded one is trusted only from a proxy on this machine. */
export function senderOf(context: Context): string {
  const address = remoteAddress(context.env) ?? 'in-process'
  const forwarded = context.req.header('x-forwarded-for')?.split(',').at(-1)?.trim()
  return forwarded && LOOPBACK.test(address) ? forwarded : address
}
