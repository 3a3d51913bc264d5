import { Departure } from './departure.ts'
import { Handover } from './handover.ts'
import { HeadStart } from './head-start.ts'
import { LastPress } from './last-press.ts'
import { Loan } from './loan.ts'
import { Turn } from './turn.ts'
import { WaysBack } from './ways-back.ts'

/** What has happened to the keyboard, and can't be seen. Each of them answers for one thing. */
export const departure = new Departure()
export const handover = new Handover()
export const headStart = new HeadStart()
export const lastPress = new LastPress()
export const loan = new Loan()
export const turn = new Turn()
export const waysBack = new WaysBack()
