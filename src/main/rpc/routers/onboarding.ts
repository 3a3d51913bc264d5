import { completeOnboarding, getOnboardingState } from '../../project/onboarding-record.ts'
import { rpcProcedureBuilder } from '../../windows/ipc-context.ts'

/** The welcome that a newcomer meets. */
export const onboardingRouter = {
  getState: rpcProcedureBuilder.handler(getOnboardingState),
  complete: rpcProcedureBuilder.handler(completeOnboarding),
}
