import { HttpError } from '../edge-function.ts'

type Code = 'provider_unreachable' | 'provider_busy' | 'provider_refused'

/** A failed call to a provider. Its message holds no credential, so it can be shown and logged. */
export class ProviderError extends HttpError {
  constructor(
    override readonly code: Code,
    message: string,
    /** The provider's HTTP status, where it gave one. */
    readonly providerStatus: number | null = null,
    retryAfter?: number,
    /** The provider's error body without credentials, for its own error codes. */
    readonly answer: unknown = null,
  ) {
    super(code, message, code === 'provider_busy' ? 503 : 502, retryAfter)
  }

  /** Whether the same request may succeed later. */
  get isTemporary(): boolean {
    return this.code !== 'provider_refused' || (this.providerStatus ?? 0) >= 500
  }

  /** Whether the provider may have done what it was asked, so that asking again could do it twice. */
  get mayHaveActed(): boolean {
    return this.isTemporary && this.code !== 'provider_busy'
  }
}

/**
 * For failures under the platform's own account, whose reasons are the operator's business: they go to the console, with
 * the subject that the call was about, and are the error's `cause`.
 */
export function withoutReason(message: string, subject?: string): (error: unknown) => never {
  return (error) => {
    if (!(error instanceof ProviderError)) throw error
    console.error([new Date().toISOString(), subject, error.message].filter(Boolean).join(' '))
    throw Object.assign(new HttpError('unavailable', message, 502, error.retryAfter), { cause: error })
  }
}

/** Whether the provider responded with this HTTP status. */
export const hasProviderStatus = (error: unknown, status: number): error is ProviderError =>
  error instanceof ProviderError && error.providerStatus === status

/** Whether a provider turned down the account itself, such as a revoked key or a lapsed plan, and not the request. */
export const isRefusedAccount = (error: unknown): error is ProviderError =>
  hasProviderStatus(error, 401) || hasProviderStatus(error, 403)
