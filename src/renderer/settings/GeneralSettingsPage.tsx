/*
 * Draws the General page: settings with a fixed value, then the sections registered in
 * GENERAL_SECTIONS, then a section of internal tools if the build was made with them. The fixed
 * rows keep no state and save nothing. What can be changed on the page sits in the registered
 * sections and the internal tools, which bring their own state.
 */
import { useNavigate } from '@tanstack/react-router'
import { useId } from 'react'
import { logFailure } from '../base/log-failure.ts'
import { Button } from '../controls/button.tsx'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../controls/select.tsx'
import { Switch } from '../controls/switch.tsx'
import { type FileIconSize, setFileIconSize, useFileIconSize } from '../icons/file-icon-size.ts'
import { GENERAL_SECTIONS } from './general-sections.ts'
import { SettingsHeader, SettingsRow, SettingsSection } from './SettingsRow.tsx'

/** Only in builds made with this setting. */
const HAS_INTERNAL_TOOLS = Boolean(import.meta.env.CORVANA_INTERNAL_TOOLS)

/**
 * Each registered section is rendered without props and keyed by its function name, so two
 * sections must not share a name. The internal tools depend on Boolean() of a build variable:
 * unset or empty hides them, while any other text shows them, even "false".
 */
export function GeneralSettingsPage() {
  return (
    <>
      <SettingsHeader title="General" />
      <SettingsSection description="Control the resources Corvana can access." heading="Permissions">
        <FixedSetting
          isOn
          description="Allow Corvana to read and edit files in the current workspace. It will request additional permission when needed."
          label="Workspace access"
        />
        <FixedSetting
          isOn
          description="Allow agents to run restricted commands and access authorized resources outside the workspace when needed."
          label="Full access"
        />
      </SettingsSection>
      <SettingsSection
        description="Set default opening options and app behavior."
        heading="General"
        title="General preferences"
      >
        <SettingsRow description="Currently available in English only." label="Language">
          <span className="text-muted-foreground">English</span>
        </SettingsRow>
        <FixedSetting
          description="Keep Corvana Canvas in the menu bar when the main window closes."
          label="Show in menu bar"
        />
        <FixedSetting
          isOn
          description="Automatically open the most recently used project and tabs next time."
          label="Restore last workspace at startup"
        />
      </SettingsSection>
      {GENERAL_SECTIONS.map(Section => (
        <Section key={Section.name} />
      ))}
      {HAS_INTERNAL_TOOLS && <InternalTools />}
    </>
  )
}

/** What holds always. The switch says so, and can't be moved. */
function FixedSetting({
  description,
  isOn = false,
  label,
}: {
  description: string
  /**
   * Left out, this means off: "Show in menu bar" above passes no isOn and so appears as a switch
   * that is off and disabled.
   */
  isOn?: boolean
  label: string
}) {
  // Ties the row to its switch. Several of these rows stand on one page, so the id has to be
  // generated for each instance rather than written out.
  const id = useId()
  return (
    <SettingsRow controlId={id} description={description} label={label}>
      <Switch aria-label={label} checked={isOn} disabled id={id} />
    </SettingsRow>
  )
}

/**
 * Kept as a component of its own so that its hooks run only when the section is shown. The replay
 * button hands the promise of the navigation to logFailure together with the message for a
 * failure, and passes entry: 'settings' along in the search.
 */
function InternalTools() {
  const navigate = useNavigate()
  // The size is a number, while the select works with strings, so it is converted both ways: 16
  // goes in as "16" and a choice of "18" comes back as 18. The cast to FileIconSize checks
  // nothing; a new option must also be a member of that type.
  const iconSize = useFileIconSize()
  return (
    <SettingsSection description="Utilities for testing internal product flows." heading="Internal tools">
      <SettingsRow
        description="Run the complete welcome flow again without resetting its completion state."
        label="Replay onboarding"
      >
        <Button
          aria-label="Replay onboarding"
          variant="outline"
          onClick={() =>
            logFailure(
              'Failed to replay the onboarding.',
              navigate({ to: '/onboarding', search: { entry: 'settings' } }),
            )
          }
        >
          Replay
        </Button>
      </SettingsRow>
      <SettingsRow
        description="Choose the shared Files and Tasks tree icon size for this development build."
        label="File & task icon size"
      >
        <Select
          value={String(iconSize)}
          onValueChange={size => setFileIconSize(Number(size) as FileIconSize)}
        >
          <SelectTrigger aria-label="File & task icon size">
            <SelectValue />
          </SelectTrigger>
          <SelectContent>
            <SelectItem value="16">16 px</SelectItem>
            <SelectItem value="18">18 px</SelectItem>
          </SelectContent>
        </Select>
      </SettingsRow>
    </SettingsSection>
  )
}
