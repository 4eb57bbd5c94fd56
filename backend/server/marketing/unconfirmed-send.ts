import { HttpError } from '../edge-function.ts'

/** The provider may have sent a campaign without saying so: whoever sends it again has to look there first. */
export class UnconfirmedSend extends HttpError {
  constructor(reason: string) {
    const advice =
      'The campaign may have gone out all the same: look at your provider before you send it again.'
    super('unconfirmed', `${reason} ${advice}`, 502)
  }
}
