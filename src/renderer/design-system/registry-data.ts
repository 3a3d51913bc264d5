/**
 * Builds the catalogue's data and the views that the pages read. Compact tuples pass through
 * `items`, which stamps them with one of the four kinds named here and fills in missing titles;
 * the results join the theme in one manifest. From that manifest come a flat list with no optional
 * fields and the light theme's variables, once by bare name and once with a leading `--`. The
 * constants are computed while the module loads, from top to bottom, so each must stay below the
 * ones it uses.
 */
export type RegistryItemType = 'registry:block' | 'registry:component' | 'registry:theme' | 'registry:ui'

/**
 * The loose manifest form, where only `name` and `type` are certain. Code that displays items
 * should take `RegistryItem`, in which the gaps are filled.
 */
export interface RegistryDataItem {
  /**
   * Set on the theme item alone. Keys are variable names without the leading `--`.
   */
  cssVars?: { dark: Record<string, string>; light: Record<string, string> }
  description?: string
  name: string
  title?: string
  type: RegistryItemType
}

/**
 * The form for display: description and title are plain strings here, so pages need no checks for
 * `undefined`. It leaves out `cssVars`.
 */
export interface RegistryItem {
  description: string
  name: string
  title: string
  type: RegistryItemType
}

/**
 * The set that `REGISTRY_THEME_TOKENS` exposes. Values are literal copies, not references: the
 * color of `primary` recurs in `ring`, `chart-3`, `sidebar-primary` and `sidebar-ring`, so
 * changing it in one place leaves the others behind. Write the keys without `--`, because the
 * prefix is added at the end of the module and would otherwise be doubled.
 */
const LIGHT_VARIABLES: Record<string, string> = {
  background: 'oklch(0.97 0.01 80.72)',
  foreground: 'oklch(0.3 0.04 30.2)',
  card: 'oklch(0.97 0.01 80.72)',
  'card-foreground': 'oklch(0.3 0.04 30.2)',
  popover: 'oklch(0.97 0.01 80.72)',
  'popover-foreground': 'oklch(0.3 0.04 30.2)',
  primary: 'oklch(0.52 0.13 144.17)',
  'primary-foreground': 'oklch(1.0 0 0)',
  secondary: 'oklch(0.96 0.02 147.64)',
  'secondary-foreground': 'oklch(0.43 0.12 144.31)',
  muted: 'oklch(0.94 0.01 74.42)',
  'muted-foreground': 'oklch(0.45 0.05 39.21)',
  accent: 'oklch(0.9 0.05 146.04)',
  'accent-foreground': 'oklch(0.43 0.12 144.31)',
  destructive: 'oklch(0.54 0.19 26.72)',
  'destructive-foreground': 'oklch(1.0 0 0)',
  border: 'oklch(0.88 0.02 74.64)',
  input: 'oklch(0.88 0.02 74.64)',
  ring: 'oklch(0.52 0.13 144.17)',
  'chart-1': 'oklch(0.67 0.16 144.21)',
  'chart-2': 'oklch(0.58 0.14 144.18)',
  'chart-3': 'oklch(0.52 0.13 144.17)',
  'chart-4': 'oklch(0.43 0.12 144.31)',
  'chart-5': 'oklch(0.22 0.05 145.73)',
  sidebar: 'oklch(0.94 0.01 74.42)',
  'sidebar-foreground': 'oklch(0.3 0.04 30.2)',
  'sidebar-primary': 'oklch(0.52 0.13 144.17)',
  'sidebar-primary-foreground': 'oklch(1.0 0 0)',
  'sidebar-accent': 'oklch(0.9 0.05 146.04)',
  'sidebar-accent-foreground': 'oklch(0.43 0.12 144.31)',
  'sidebar-border': 'oklch(0.88 0.02 74.64)',
  'sidebar-ring': 'oklch(0.52 0.13 144.17)',
  radius: '0.5rem',
}

/**
 * Has the same keys as the light set; keep them in step so that neither scheme lacks a variable.
 * It goes into the manifest as `cssVars.dark`, while the token constants below read the light set.
 * The copies differ from the light ones: here the color of `primary` recurs in `chart-2`, not
 * `chart-3`. Cards and popovers also stand out from the page, with a lightness of 0.31 against
 * 0.27, where the light set gives them the same color as the background.
 */
const DARK_VARIABLES: Record<string, string> = {
  background: 'oklch(0.27 0.03 150.77)',
  foreground: 'oklch(0.94 0.01 72.66)',
  card: 'oklch(0.31 0.03 148.6)',
  'card-foreground': 'oklch(0.94 0.01 72.66)',
  popover: 'oklch(0.31 0.03 148.6)',
  'popover-foreground': 'oklch(0.94 0.01 72.66)',
  primary: 'oklch(0.72 0.14 144.2)',
  'primary-foreground': 'oklch(0.21 0.05 145.7)',
  secondary: 'oklch(0.37 0.03 147.3)',
  'secondary-foreground': 'oklch(0.9 0.03 146.9)',
  muted: 'oklch(0.34 0.03 148.1)',
  'muted-foreground': 'oklch(0.8 0.02 76.1)',
  accent: 'oklch(0.42 0.05 146.1)',
  'accent-foreground': 'oklch(0.94 0.01 72.66)',
  destructive: 'oklch(0.7 0.16 25.4)',
  'destructive-foreground': 'oklch(0.2 0.04 27.1)',
  border: 'oklch(0.41 0.03 147.9)',
  input: 'oklch(0.45 0.03 147.9)',
  ring: 'oklch(0.72 0.14 144.2)',
  'chart-1': 'oklch(0.79 0.14 144.2)',
  'chart-2': 'oklch(0.72 0.14 144.2)',
  'chart-3': 'oklch(0.65 0.14 144.2)',
  'chart-4': 'oklch(0.57 0.13 144.2)',
  'chart-5': 'oklch(0.49 0.12 144.3)',
  sidebar: 'oklch(0.24 0.03 150.8)',
  'sidebar-foreground': 'oklch(0.94 0.01 72.66)',
  'sidebar-primary': 'oklch(0.72 0.14 144.2)',
  'sidebar-primary-foreground': 'oklch(0.21 0.05 145.7)',
  'sidebar-accent': 'oklch(0.42 0.05 146.1)',
  'sidebar-accent-foreground': 'oklch(0.94 0.01 72.66)',
  'sidebar-border': 'oklch(0.41 0.03 147.9)',
  'sidebar-ring': 'oklch(0.72 0.14 144.2)',
  radius: '0.5rem',
}

/**
 * Leave the title out where the one derived from the name reads well; `items` fills it in.
 */
type Entry = [name: string, description: string, title?: string]

/**
 * The home page links to "blank" by its literal name. If that entry is renamed, the link finds no
 * item and simply stays on the home page.
 */
const BLOCKS: Entry[] = [
  ['blank', 'A blank application with all brand components and code'],
  ['dashboard', 'A dashboard application with your brand themed components'],
  ['store', 'A store application with your brand themed components'],
]

/**
 * "logo" brings its own title because the derived one would be just "Logo". The others rely on the
 * derived form, as in "Brand Header" for `brand-header`.
 */
const COMPONENTS: Entry[] = [
  ['brand-header', 'A styled, simple, reusable header'],
  ['brand-sidebar', 'A styled, simple, reusable sidebar'],
  ['login', 'Username & password login section with customer quote.'],
  ['logo', 'A styled, simple, reusable logo', 'Brand Logo'],
  ['hero', 'Attention-grabbing section for the top of your landing pages.'],
  ['promo', 'Attention-grabbing section to display the current promotional deal.'],
  ['product-grid', 'Product grid displaying all products with API to fetch data'],
]

/**
 * Names double as identifiers: the preview tables use them as keys, and a page is looked up by the
 * first item with the chosen name. So a name must be unique across blocks, components, primitives
 * and the theme; a later duplicate could not be reached. The order here is carried into
 * `REGISTRY_ITEMS`.
 */
const PRIMITIVES: Entry[] = [
  ['accordion', 'Shows stacked headings that each open a section of content.'],
  ['alert', 'Displays a callout for user attention.'],
  ['alert-dialog', 'Interrupts the user with a question that expects an answer.'],
  ['aspect-ratio', 'Keeps its content at a fixed ratio of width to height.'],
  ['avatar', "Shows a person's picture, with initials where there is none."],
  ['badge', 'Marks an item with a short label.'],
  ['breadcrumb', 'Shows the path to the current page as a row of links.'],
  ['button', 'Starts an action when it is pressed.'],
  ['calendar', 'Lets the user choose dates from a month view.'],
  ['card', 'Groups related content and actions in a frame.'],
  ['carousel', 'Shows slides one after another with motion and swipe.'],
  ['chart', "Draws data as bars, lines or areas in the theme's colors."],
  ['checkbox', 'Turns a single choice on or off.'],
  ['collapsible', 'Opens and closes a panel of content.'],
  ['command', 'Finds and runs commands while the user types.'],
  ['context-menu', 'Offers actions for the thing under the pointer on right-click.'],
  ['dialog', 'Opens a window over the page and holds the rest back.'],
  ['drawer', 'Slides in a panel that can be dragged away.'],
  ['dropdown-menu', 'Offers a list of actions from a button.'],
  ['form', 'Ties fields to their labels, descriptions and errors.'],
  ['hover-card', 'Previews what stands behind a link on hover.'],
  ['input', 'Takes one line of text.'],
  ['input-otp', 'Takes a one-time code, one character in each place.', 'Input OTP'],
  ['label', 'Names the control that it belongs to.'],
  ['menubar', 'Shows a permanent bar of menus, as in desktop applications.'],
  ['navigation-menu', 'Holds the links that lead through a site.'],
  ['pagination', 'Leads through content that is split into pages.'],
  ['popover', 'Shows rich content beside the button that opens it.'],
  ['progress', 'Shows how far a task has come.'],
  ['radio-group', 'Lets the user choose exactly one of several options.'],
  ['resizable', 'Splits an area into panels that the user can resize.'],
  ['scroll-area', "Scrolls its content with scroll bars in the theme's style."],
  ['select', 'Lets the user choose one option from a list that opens.'],
  ['separator', 'Divides content with a thin line.'],
  ['sheet', 'Slides in a panel from an edge to complement the page.'],
  ['sidebar', 'Holds the navigation at the side of an application.'],
  ['skeleton', 'Stands in for content while it loads.'],
  ['slider', 'Lets the user pick a value from a range.'],
  ['sonner', 'Shows short messages that go away by themselves.'],
  ['switch', 'Turns a setting on or off at once.'],
  ['table', 'Arranges data in rows and columns.'],
  ['tabs', 'Layers sections of content that are shown one at a time.'],
  ['textarea', 'Takes text of several lines.'],
  ['toggle', 'A two-state button that can be either on or off.'],
  ['toggle-group', 'A set of two-state buttons that belong together.'],
  ['tooltip', 'Shows a short hint on hover or focus.'],
  ['data-table', 'Shows rows of data by a list of columns.'],
  ['date-picker', 'Lets the user choose a date from a calendar that opens.'],
]

/** "alert-dialog" is titled "Alert Dialog". */
function titleFromName(name: string): string {
  // Only the first letter of each part changes and the rest is kept, so `input-otp` would become
  // "Input Otp"; that is why its entry spells out a title. An empty part, as from a doubled
  // hyphen, gives an extra space and no error.
  return name
    .split('-')
    .map(word => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ')
}

/**
 * Gives a whole list one type and keeps its order. It makes new objects and leaves the tuples as
 * they are.
 */
function items(type: RegistryItemType, entries: Entry[]): RegistryDataItem[] {
  // The default for `title` runs only when the third slot is absent or `undefined`; an empty
  // string would be kept. It can use `name` because that slot is bound earlier in the same
  // pattern.
  return entries.map(([name, description, title = titleFromName(name)]) => ({
    name,
    type,
    title,
    description,
  }))
}

/** The catalogue of a design-system Task, in the form of a component registry's manifest. */
export const REGISTRY_DATA: { readonly items: readonly RegistryDataItem[]; readonly name: string } = {
  name: 'Registry Starter',
  items: [
    {
      name: 'theme',
      type: 'registry:theme',
      title: 'Nature Theme',
      description: "A nature theme of greens and browns that uses the control kit's variable names",
      cssVars: { light: LIGHT_VARIABLES, dark: DARK_VARIABLES },
    },
    ...items('registry:block', BLOCKS),
    ...items('registry:component', COMPONENTS),
    ...items('registry:ui', PRIMITIVES),
  ],
}

/**
 * Fills the optional fields: a missing description becomes an empty string, a missing title the
 * raw name. `name` must stand before `title` in the pattern, since the default reads it and would
 * throw if it were not yet bound. The theme is part of this list too, as its first item.
 */
export const REGISTRY_ITEMS: readonly RegistryItem[] = REGISTRY_DATA.items.map(
  ({ description = '', name, title = name, type }) => ({ description, name, title, type }),
)

/** What a design system starts from: each variable's value by its name without the leading `--`. */
export const REGISTRY_THEME_TOKENS: Readonly<Record<string, string>> =
  REGISTRY_DATA.items.find(item => item.name === 'theme')?.cssVars?.light ?? {}

/** The same as custom properties, ready for an element's style. */
export const REGISTRY_THEME_VARIABLES: Readonly<Record<`--${string}`, string>> = Object.fromEntries(
  Object.entries(REGISTRY_THEME_TOKENS).map(([name, value]) => [`--${name}`, value]),
)
