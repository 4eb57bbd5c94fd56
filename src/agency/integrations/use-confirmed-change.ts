import { PostgrestError } from '@supabase/postgrest-js'
import { useStepUpPrompt } from '@/foundation/auth/use-step-up-prompt'
import { AgencyStepUpRequiredError } from '@/services/agencies/agency-service'

const isRefusedCode = (error: unknown) =>
  error instanceof AgencyStepUpRequiredError || (error instanceof PostgrestError && error.code === 'WRONG')

/** Tries a change, and once more with a mailed code if the backend asks for one. False when the person gives up. */
export function useConfirmedChange(agencyId: string) {
  const { promptStepUp, dialog } = useStepUpPrompt()
  async function confirmed(
    actionLabel: string,
    change: (code: string | null) => Promise<void>,
  ): Promise<boolean> {
    try {
      await change(null)
    } catch (error) {
      if (!(error instanceof AgencyStepUpRequiredError)) throw error
      const code = await promptStepUp({ scope: error.scope, sender: 'agency-otp', agencyId, actionLabel })
      if (!code) return false
      await change(code).catch((cause) => {
        throw isRefusedCode(cause) ? new Error('That code was not accepted. Try again.', { cause }) : cause
      })
    }
    return true
  }
  return { confirmed, dialog }
}
