import { HttpError } from '../edge-function.ts'

type Code = 'address_refused' | 'unreachable' | 'timeout' | 'too_large' | 'too_many_redirects'

/** A request that got no usable response. The message never repeats the URL, which may hold a token. */
export class OutboundError extends HttpError {
  constructor(
    override readonly code: Code,
    message: string,
  ) {
    super(code, message, code === 'address_refused' ? 400 : 502)
  }

  /** Whether the same request may succeed later. */
  get isTemporary(): boolean {
    return this.code === 'unreachable' || this.code === 'timeout'
  }
}
