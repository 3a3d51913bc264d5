import type { ComponentType } from 'react'
import { UpdatesCard } from './UpdatesCard.tsx'
import { UsageDataSection } from './UsageDataSection.tsx'

/** What stands on the General page below its own preferences, from top to bottom. Each is a `SettingsSection`. */
export const GENERAL_SECTIONS: readonly ComponentType[] = [UsageDataSection, UpdatesCard]
