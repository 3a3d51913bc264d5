/*
 * Runs the onboarding screens from one step and one direction. Moves between steps go through
 * `go`, which takes the neighbour looked up in the step tables; the last step submits the folder
 * choice instead, and its callback opens the workspace and leaves for the canvas. Two
 * SlidingScreens are nested: the outer one changes between the cover and the rest, the inner one
 * between agents and folder, so that the progress bar and footer stay in place there.
 */
import { useEffect, useState } from 'react'
import { ipc } from '../base/ipc.ts'
import { loadInAdvance } from '../base/on-demand.ts'
import { activateWorkspaceSession, openProjectWorkspace } from '../workspace/open-project.ts'
import { returnToWorkspace, showCanvas } from '../workspace/workspace-route.ts'
import { ChooseFolderStep } from './ChooseFolderStep.tsx'
import { ConnectAgentsStep } from './ConnectAgentsStep.tsx'
import { useFolderChoice } from './folder-choice.ts'
import { OnboardingCover } from './OnboardingCover.tsx'
import { OnboardingFooter } from './OnboardingFooter.tsx'
import { OnboardingProgress } from './OnboardingProgress.tsx'
import {
  ONBOARDING_NEXT_STEP,
  ONBOARDING_PREVIOUS_STEP,
  type OnboardingEntry,
  type OnboardingStep,
  onboardingNavigation,
} from './onboarding-steps.ts'
import { type Direction, SlidingScreens } from './SlidingScreens.tsx'
import './onboarding.css'

/** Welcomes the user, shows what can run here, and ends in a folder to work in. */
export function OnboardingFlow({ entry }: { entry: OnboardingEntry }) {
  // Read on mount alone. A changed entry takes effect because OnboardingPage uses it as the key.
  const [step, setStep] = useState<OnboardingStep>(entry === 'create-workspace' ? 'project' : 'cover')
  const [direction, setDirection] = useState<Direction>(1)
  // The workspace is there at once when the last step is done.
  useEffect(loadInAdvance, [])
  // `submit` awaits this whole chain, so the buttons stay disabled until it has ended, and a
  // failure at any await becomes the error of the choice.
  const choice = useFolderChoice(async workspace => {
    const opened = await openProjectWorkspace(workspace)
    // Not before: whoever couldn't open a folder is asked again next time.
    await ipc.client.onboarding.complete()
    await activateWorkspaceSession(opened)
    showCanvas(opened.search)
    await returnToWorkspace()
  })

  function go(to: OnboardingStep | undefined, towards: Direction) {
    // A step without a neighbour gives undefined and nothing moves; nor can anyone leave while the
    // folder is being submitted.
    if (!to || choice.isBusy) return
    setDirection(towards)
    setStep(to)
  }
  const forward = () => go(ONBOARDING_NEXT_STEP[step], 1)
  const navigation = onboardingNavigation(step, entry, {
    back: () => go(ONBOARDING_PREVIOUS_STEP[step], -1),
    forward,
    submit: () => void choice.submit(),
  })

  // Called as a function and not used as a component: a component defined in here would be a new
  // type on each render, and the screens below would lose their state.
  const steps = () => (
    <main className="mx-auto flex h-full max-w-5xl flex-col px-8 pt-(--workspace-header-height) pb-8">
      <div className="flex h-6 shrink-0 items-center justify-center">
        {navigation.progressStep !== undefined && <OnboardingProgress step={navigation.progressStep} />}
      </div>
      <SlidingScreens
        className="min-h-0 flex-1"
        direction={direction}
        name={step === 'project' ? 'project' : 'agent'}
        render={name => (name === 'agent' ? <ConnectAgentsStep /> : <ChooseFolderStep choice={choice} />)}
      />
      <OnboardingFooter
        isBusy={choice.isBusy}
        isIncomplete={step === 'project' && !choice.canSubmit}
        navigation={navigation}
      />
    </main>
  )
  return (
    <SlidingScreens
      className="h-full overflow-hidden"
      direction={direction}
      name={step === 'cover' ? 'cover' : 'steps'}
      render={name =>
        name === 'steps' ? (
          steps()
        ) : (
          <OnboardingCover
            isReturning={entry === 'sign-in'}
            onContinue={entry === 'sign-in' ? returnToWorkspace : forward}
          />
        )
      }
    />
  )
}
