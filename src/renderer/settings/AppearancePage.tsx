/*
 * Draws the sidebar theme swatches, the custom colour picker and the opacity slider. It keeps no
 * state of its own: the values come from `useSidebarThemeSettings`, and each click or drag goes
 * straight back through the setters of the same object. A single theme id tells what is selected,
 * whether a preset or the custom colour.
 */
import { cn } from '../controls/cn.ts'
import { CustomColorPicker } from '../controls/color-picker.tsx'
import { Slider } from '../controls/slider.tsx'
import { useSidebarThemeSettings } from '../sidebar/sidebar-appearance.ts'
import {
  CUSTOM_SIDEBAR_THEME_ID,
  SIDEBAR_THEME_PRESETS,
  sidebarThemeSwatchBackground,
} from '../sidebar/sidebar-theme.ts'
import { SettingsHeader, SettingsRow, SettingsSection } from './SettingsRow.tsx'

export function AppearancePage() {
  const settings = useSidebarThemeSettings()
  // The slider works with a list of values, so the one number is wrapped on the way in and
  // unpacked on the way out, an empty list counting as 0. Dragging to 30 calls
  // `setGlassOpacity(30)`, and the text beside it then reads "30%". The slider ends at 50, so
  // dragging can't set more than half.
  const { glassOpacity, selectedThemeId } = settings
  return (
    <>
      <SettingsHeader title="Appearance" />
      <SettingsSection
        description="Choose the white default, Dez's warm theme, a color or gradient, or your own color for the sidebar and window frame."
        heading="Theme"
        title="Sidebar themes"
      >
        <fieldset className="flex min-w-0 gap-2.5 overflow-x-auto px-4 py-4 *:shrink-0">
          <legend className="sr-only">Theme colors</legend>
          {SIDEBAR_THEME_PRESETS.map(theme => {
            // Drives both `aria-pressed` and the blue ring, which is the button's own background
            // showing through its padding around the white circle. An id that matches no preset
            // leaves all these swatches unpressed.
            const isSelected = theme.id === selectedThemeId
            return (
              <button
                key={theme.id}
                type="button"
                aria-label={theme.label}
                aria-pressed={isSelected}
                className={cn('focus-ring size-8 shrink-0 rounded-full p-0.75', isSelected && 'bg-blue')}
                title={theme.label}
                onClick={() => settings.selectTheme(theme.id)}
              >
                {/* On white, as the colours themselves are shown. */}
                <span className="block size-full rounded-full bg-white">
                  <span
                    className="block size-full rounded-full border border-foreground/15"
                    style={{ background: sidebarThemeSwatchBackground(theme) }}
                  />
                </span>
              </button>
            )
          })}
          <CustomColorPicker
            color={settings.customColor}
            isSelected={selectedThemeId === CUSTOM_SIDEBAR_THEME_ID}
            onChange={settings.setCustomColor}
            onSelect={() => settings.selectTheme(CUSTOM_SIDEBAR_THEME_ID)}
          />
        </fieldset>
        <SettingsRow description="Adjust the transparency of colored themes." label="Opacity">
          <div className="flex w-44 shrink-0 items-center gap-3">
            <Slider
              aria-label="Opacity"
              max={50}
              value={[glassOpacity]}
              onValueChange={([opacity = 0]) => settings.setGlassOpacity(opacity)}
            />
            <output className="w-8 text-right text-muted-foreground text-xs tabular-nums">
              {glassOpacity}%
            </output>
          </div>
        </SettingsRow>
      </SettingsSection>
    </>
  )
}
