/*
 * Checks which ways each step offers, and how an entry from an address is read.
 */
import { expect, test } from 'vitest'
import { onboardingNavigation, parseOnboardingEntry } from './onboarding-steps.ts'

/**
 * Functions are equal only if they are the same one, so these empty ones still tell a wrong action
 * from the right one.
 */
const actions = { back: () => {}, forward: () => {}, submit: () => {} }
const { back, forward, submit } = actions

test('each step offers the ways that lead somewhere', () => {
  // toEqual passes over keys that are undefined, as all three are here.
  expect(onboardingNavigation('cover', 'auto', actions)).toEqual({})
  expect(onboardingNavigation('agent', 'auto', actions)).toEqual({ continue: forward, progressStep: 1 })
  expect(onboardingNavigation('project', 'auto', actions)).toEqual({
    back,
    continue: submit,
    progressStep: 2,
  })
  expect(onboardingNavigation('project', 'create-workspace', actions)).toEqual({ continue: submit })
})

test('an unknown entry is a first run', () => {
  expect([undefined, 'foo', 'sign-in'].map(parseOnboardingEntry)).toEqual(['auto', 'auto', 'sign-in'])
})
