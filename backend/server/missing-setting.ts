import { HttpError } from './edge-function.ts'

/** Refuses a feature that the platform has no keys for. The log names them, since whoever asked can't set them. */
export class MissingSetting extends HttpError {
  constructor(code: string, refusal: string, settings: readonly string[], status?: number) {
    super(code, `${refusal} Whoever runs this platform can set it up.`, status)
    console.error(`${refusal} Set ${settings.join(' and ')}.`)
  }
}
