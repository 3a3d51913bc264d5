/*
 * Builds the lookup from the name of a component, as a tree writes it, to the React control that
 * draws it. `COMPONENT_FAMILIES` says which names exist and in which family, and `MODULES` ties
 * each family to the module that exports them; the map is made once from both, when this module
 * loads. The tree renderer asks it for each node other than `Text` and draws nothing for a name it
 * lacks. An export of a control module that isn't listed in the families therefore stays out of
 * reach of a tree.
 */
import type { ComponentType } from 'react'
import { COMPONENT_FAMILIES } from '../../../shared/design-system/component-families.ts'
import * as accordion from '../../controls/accordion.tsx'
import * as alert from '../../controls/alert.tsx'
import * as alertDialog from '../../controls/alert-dialog.tsx'
import * as aspectRatio from '../../controls/aspect-ratio.tsx'
import * as avatar from '../../controls/avatar.tsx'
import * as badge from '../../controls/badge.tsx'
import * as breadcrumb from '../../controls/breadcrumb.tsx'
import * as button from '../../controls/button.tsx'
import * as buttonGroup from '../../controls/button-group.tsx'
import * as calendar from '../../controls/calendar.tsx'
import * as card from '../../controls/card.tsx'
import * as carousel from '../../controls/carousel.tsx'
import * as checkbox from '../../controls/checkbox.tsx'
import * as collapsible from '../../controls/collapsible.tsx'
import * as command from '../../controls/command.tsx'
import * as contextMenu from '../../controls/context-menu.tsx'
import * as dialog from '../../controls/dialog.tsx'
import * as drawer from '../../controls/drawer.tsx'
import * as dropdownMenu from '../../controls/dropdown-menu.tsx'
import * as field from '../../controls/field.tsx'
import * as input from '../../controls/input.tsx'
import * as inputGroup from '../../controls/input-group.tsx'
import * as inputOtp from '../../controls/input-otp.tsx'
import * as label from '../../controls/label.tsx'
import * as menubar from '../../controls/menubar.tsx'
import * as navigationMenu from '../../controls/navigation-menu.tsx'
import * as pagination from '../../controls/pagination.tsx'
import * as popover from '../../controls/popover.tsx'
import * as progress from '../../controls/progress.tsx'
import * as radioGroup from '../../controls/radio-group.tsx'
import * as resizable from '../../controls/resizable.tsx'
import * as scrollArea from '../../controls/scroll-area.tsx'
import * as select from '../../controls/select.tsx'
import * as separator from '../../controls/separator.tsx'
import * as sheet from '../../controls/sheet.tsx'
import * as skeleton from '../../controls/skeleton.tsx'
import * as slider from '../../controls/slider.tsx'
import * as spinner from '../../controls/spinner.tsx'
import * as switchControl from '../../controls/switch.tsx'
import * as table from '../../controls/table.tsx'
import * as tabs from '../../controls/tabs.tsx'
import * as textarea from '../../controls/textarea.tsx'
import * as toggle from '../../controls/toggle.tsx'
import * as toggleGroup from '../../controls/toggle-group.tsx'
import * as tooltip from '../../controls/tooltip.tsx'

/**
 * Taken from the shared list itself, so the compiler holds `MODULES` to it: a new family needs an
 * import and an entry there, and a new name has to be exported by the module of its family. The
 * values are `unknown`, so only the presence of an export is checked, not that it is a component.
 */
type Families = typeof COMPONENT_FAMILIES

/** A name that the kit doesn't have doesn't compile. */
const MODULES: { [Family in keyof Families]: Record<Families[Family][number], unknown> } = {
  accordion,
  alert,
  'alert-dialog': alertDialog,
  avatar,
  'aspect-ratio': aspectRatio,
  badge,
  breadcrumb,
  button,
  'button-group': buttonGroup,
  card,
  calendar,
  carousel,
  checkbox,
  collapsible,
  command,
  'context-menu': contextMenu,
  dialog,
  drawer,
  'dropdown-menu': dropdownMenu,
  field,
  input,
  'input-group': inputGroup,
  'input-otp': inputOtp,
  label,
  menubar,
  'navigation-menu': navigationMenu,
  pagination,
  popover,
  progress,
  'radio-group': radioGroup,
  resizable,
  'scroll-area': scrollArea,
  select,
  separator,
  sheet,
  skeleton,
  slider,
  spinner,
  switch: switchControl,
  table,
  tabs,
  textarea,
  toggle,
  'toggle-group': toggleGroup,
  tooltip,
}

/** The control for each name that a tree may use. */
export const COMPONENT_PALETTE: ReadonlyMap<string, ComponentType<Record<string, unknown>>> = new Map(
  Object.entries(COMPONENT_FAMILIES).flatMap(([family, names]) => {
    // `Object.entries` widens the keys to plain strings, and the members are `unknown` in
    // `MODULES`, hence both casts. They give up the check of the props as well: what a node passes
    // to its control is no longer compared with what the control declares.
    const module = MODULES[family as keyof Families] as Record<string, ComponentType<Record<string, unknown>>>
    // The assertion rests on the type of `MODULES`, which demands an export for every listed name.
    // `as const` keeps each pair a tuple, as the `Map` constructor needs. Names share one map
    // across all families, so if two families listed the same name, the later one would win.
    return names.map(name => [name, module[name]!] as const)
  }),
)
