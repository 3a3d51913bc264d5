import { completeOnboarding, getOnboardingState } from '../onboarding-record.ts'
import { rpcProcedureBuilder } from '../rpc.ts'

/** The welcome that a newcomer meets. */
export const onboardingRouter = {
  getState: rpcProcedureBuilder.handler(getOnboardingState),
  complete: rpcProcedureBuilder.handler(completeOnboarding),
}
