/**
 * What a visualisation looks like before it says anything itself. Agents write their pages with this vocabulary; it
 * loads nothing, and because all of it is one cascade layer, every style of the page's own wins over it.
 */

const LIGHT_PALETTE = `
  color-scheme: light;
  --background: #fff; --foreground: #171717;
  --card: #fff; --card-foreground: #171717;
  --popover: #fff; --popover-foreground: #171717;
  --primary: #171717; --primary-foreground: #fff;
  --secondary: #f2f2f2; --secondary-foreground: #171717;
  --muted: #f2f2f2; --muted-foreground: #606060;
  --accent: #f2f2f2; --accent-foreground: #171717;
  --destructive: #b42318; --border: #dedede; --input: #dedede; --ring: #777;
  --blue: #3478c8; --orange: #c66b20; --green: #28865a; --red: #c44545; --purple: #8156b3; --yellow: #ad810c;
  --viz-series-1: #397ec9; --viz-series-2: #e09a37; --viz-series-3: #629a74;
  --viz-series-4: #a16ac3; --viz-series-5: #d76d75; --viz-series-6: #4f9a9b;
  --font-size-base: 14px;`

/**
 * It must set the same names as the light palette. A page whose root has `data-theme="dark"` is
 * left out by the light rule at the end of the defaults, so a name that is missing here would have
 * no value at all in the dark. The rules read the colours through variables: `--viz-surface` is
 * `var(--card)`, which gives #202020 here and #fff in the light. `color-scheme` turns what the
 * browser draws itself, such as scroll bars, dark as well. The base font size is the same in both,
 * but has to stand in both for the same reason as the colours.
 */
const DARK_PALETTE = `
  color-scheme: dark;
  --background: #171717; --foreground: #f5f5f5;
  --card: #202020; --card-foreground: #f5f5f5;
  --popover: #262626; --popover-foreground: #f5f5f5;
  --primary: #f5f5f5; --primary-foreground: #171717;
  --secondary: #2c2c2c; --secondary-foreground: #f5f5f5;
  --muted: #2c2c2c; --muted-foreground: #a3a3a3;
  --accent: #2c2c2c; --accent-foreground: #f5f5f5;
  --destructive: #f0705f; --border: #3a3a3a; --input: #3a3a3a; --ring: #8a8a8a;
  --blue: #6ba4e8; --orange: #e39a5a; --green: #5fbb8d; --red: #e47b7b; --purple: #b08fdb; --yellow: #d9b04a;
  --viz-series-1: #6ba4e8; --viz-series-2: #eab165; --viz-series-3: #87bd99;
  --viz-series-4: #c094dd; --viz-series-5: #e8949b; --viz-series-6: #77bfc0;
  --font-size-base: 14px;`

/**
 * The picture is inside the address, because the page's policy lets images come only from `data:`
 * and `blob:`. The angle brackets are written as %3C and %3E, and the attributes use single quotes
 * because double ones enclose the address. A `#` would have to be written as %23, or it would
 * start a fragment and cut the picture off. The stroke is plain white since an SVG used as a
 * background can't see the page's variables; it is drawn on the blue of a checked box. Its 16
 * units are scaled to the 12px that the box sets as background size.
 */
const CHECKMARK = `url("data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 16 16' fill='none' stroke='white' stroke-width='2.5' stroke-linecap='round' stroke-linejoin='round'%3E%3Cpath d='m3.5 8.5 3 3 6-7'/%3E%3C/svg%3E")`

/**
 * Order counts between rules of equal weight: the checked switch comes after the checked box, and
 * its `background` shorthand removes the checkmark there. Names at `:root` are resolved there, so
 * a page that sets `--card` on an inner element does not change `--viz-surface` in it. Sizes
 * follow the base: 14px gives 12px for small (× 0.857) and 18px for large (× 1.286). The switch is
 * 30px wide: its knob of 14px has a margin of 2px and moves by 12px, which leaves 2px on the other
 * side. In the grid, `min(100%, 180px)` keeps a column from overflowing a narrower frame.
 */
const UTILITIES = `
:root {
  --viz-surface: var(--card); --viz-line: var(--border); --viz-text: var(--foreground);
  --viz-text-muted: var(--muted-foreground); --viz-hover: var(--accent); --viz-focus: var(--ring);
  --font-sans: ui-sans-serif, system-ui, -apple-system, "Segoe UI", Roboto, "Noto Sans", sans-serif;
  --font-mono: ui-monospace, SFMono-Regular, Menlo, Consolas, monospace;
  --font-size-small: calc(var(--font-size-base) * 0.857); --font-size-large: calc(var(--font-size-base) * 1.286);
  --line-height-tight: 1.25; --line-height-base: 1.5;
  --font-weight-normal: 400; --font-weight-medium: 500; --font-weight-bold: 600;
  --radius-small: 4px; --radius: 8px; --radius-large: 12px; --radius-full: 999px;
  --shadow-small: 0 1px 2px rgb(0 0 0 / 8%);
  --icon-size: 16px; --viz-checkmark: ${CHECKMARK};
}
:root[data-theme="dark"] {${DARK_PALETTE}
}
:root[data-theme="light"] {${LIGHT_PALETTE}
}

*, ::before, ::after { box-sizing: border-box; }
body {
  margin: 0; padding: 16px; background: var(--background); color: var(--foreground);
  font: var(--font-weight-normal) var(--font-size-base) / var(--line-height-base) var(--font-sans);
  -webkit-font-smoothing: antialiased;
}
a { color: var(--blue); text-underline-offset: 2px; }
p { margin: 0 0 0.75em; }
h1, h2, h3, h4, h5, h6 { margin: 0 0 0.5em; font-weight: var(--font-weight-bold); line-height: var(--line-height-tight); text-wrap: balance; }
h1 { font-size: 1.714em; } h2 { font-size: 1.429em; } h3 { font-size: 1.214em; } h4, h5, h6 { font-size: 1em; }
hr { margin: 16px 0; border: 0; border-top: 1px solid var(--viz-line); }
code, pre, kbd, samp { font-family: var(--font-mono); font-size: 0.929em; }
code { padding: 0.1em 0.35em; border-radius: var(--radius-small); background: var(--muted); }
pre { margin: 0 0 0.75em; padding: 12px; overflow: auto; border-radius: var(--radius); background: var(--muted); }
pre code { padding: 0; background: none; }
img, svg, canvas, video { max-width: 100%; }
img, video { height: auto; }
svg.icon, .icon > svg, .btn > svg, .viz-badge > svg, .nav-link > svg { width: var(--icon-size); height: var(--icon-size); flex: none; }

.table { width: 100%; margin: 0 0 16px; border-collapse: collapse; }
.table :is(th, td) { padding: 8px 12px; border-bottom: 1px solid var(--viz-line); text-align: start; vertical-align: top; }
.table th { color: var(--viz-text-muted); font-weight: var(--font-weight-medium); }
.table tbody tr:last-child > * { border-bottom: 0; }
.table-sm :is(th, td) { padding: 4px 8px; }
.table-responsive { overflow-x: auto; }
.text-start { text-align: start; } .text-center { text-align: center; } .text-end { text-align: end; }
.align-middle { vertical-align: middle; }
.table :is(th, td).text-center { text-align: center; } .table :is(th, td).text-end { text-align: end; }

.card, .widget, #widget {
  padding: 16px; border: 1px solid var(--viz-line); border-radius: var(--radius-large);
  background: var(--viz-surface); color: var(--card-foreground);
}
.card { box-shadow: var(--shadow-small); }
.tooltip {
  position: absolute; z-index: 10; max-width: 280px; padding: 6px 10px; border: 1px solid var(--viz-line);
  border-radius: var(--radius); background: var(--popover); color: var(--popover-foreground);
  box-shadow: var(--shadow-small); font-size: var(--font-size-small); pointer-events: none;
}

.viz-grid { display: grid; grid-template-columns: repeat(auto-fit, minmax(min(100%, 180px), 1fr)); gap: 12px; }
.viz-row { display: flex; flex-wrap: wrap; align-items: center; gap: 8px; }
.viz-stat { display: flex; flex-direction: column; gap: 2px; color: var(--viz-text-muted); font-size: var(--font-size-small); }
.viz-stat-value {
  color: var(--viz-text); font-size: 1.714rem; font-weight: var(--font-weight-bold);
  font-variant-numeric: tabular-nums; line-height: var(--line-height-tight);
}

.nav { display: flex; flex-wrap: wrap; gap: 4px; margin: 0; padding: 0; list-style: none; }
.nav-link {
  display: inline-flex; align-items: center; justify-content: center; gap: 6px; padding: 6px 12px; border: 0;
  border-radius: var(--radius); background: none; color: var(--viz-text-muted); font: inherit; text-decoration: none; cursor: pointer;
}
.nav-link:hover { color: var(--viz-text); }
.nav-link:is(.active, [aria-current], [aria-selected="true"]) { color: var(--viz-text); font-weight: var(--font-weight-medium); }
.nav-pills { width: fit-content; padding: 3px; border-radius: var(--radius-large); background: var(--muted); }
.nav-pills .nav-link:is(.active, [aria-current], [aria-selected="true"]) { background: var(--viz-surface); box-shadow: var(--shadow-small); }
.nav-justified { width: 100%; } .nav-justified > * { flex: 1; } .nav-justified .nav-link { width: 100%; }

.progress { height: 8px; overflow: hidden; border-radius: var(--radius-full); background: var(--muted); }
.progress-bar { height: 100%; border-radius: inherit; background: var(--viz-series-1); transition: width 0.2s; }
.viz-badge {
  display: inline-flex; align-items: center; gap: 4px; padding: 1px 8px; border-radius: var(--radius-full);
  background: var(--secondary); color: var(--secondary-foreground); font-size: var(--font-size-small); font-weight: var(--font-weight-medium);
}
.text-small { font-size: var(--font-size-small); } .text-muted { color: var(--muted-foreground); }
.text-warning { color: var(--orange); } .text-destructive { color: var(--destructive); }
.tabular-nums { font-variant-numeric: tabular-nums; }
.sr-only {
  position: absolute; width: 1px; height: 1px; margin: -1px; padding: 0; overflow: hidden;
  clip-path: inset(50%); border: 0; white-space: nowrap;
}

.viz-controls { display: flex; flex-wrap: wrap; align-items: end; gap: 12px; margin-bottom: 16px; }
.form-label { display: block; margin-bottom: 4px; color: var(--viz-text-muted); font-size: var(--font-size-small); }
.form-control, .form-select {
  width: 100%; min-height: 34px; padding: 6px 10px; border: 1px solid var(--input); border-radius: var(--radius);
  background: var(--background); color: var(--foreground); font: inherit;
}
.viz-controls :is(.form-control, .form-select) { width: auto; }
.viz-controls .form-check { min-height: 34px; }
.form-control::placeholder { color: var(--muted-foreground); }
.form-control[type="color"] { width: 44px; padding: 3px; cursor: pointer; }
.form-control[type="color"]::-webkit-color-swatch-wrapper { padding: 0; }
.form-control[type="color"]::-webkit-color-swatch { border: 0; border-radius: var(--radius-small); }
.form-control::file-selector-button {
  margin: -2px 10px -2px -4px; padding: 3px 10px; border: 0; border-radius: var(--radius-small);
  background: var(--secondary); color: var(--secondary-foreground); font: inherit; cursor: pointer;
}
@supports (appearance: base-select) {
  .form-select, .form-select::picker(select) { appearance: base-select; }
  .form-select { display: inline-flex; align-items: center; }
  .form-select::picker(select) {
    padding: 4px; border: 1px solid var(--viz-line); border-radius: var(--radius);
    background: var(--popover); color: var(--popover-foreground); box-shadow: var(--shadow-small);
  }
  .form-select option { padding: 6px 8px; border-radius: var(--radius-small); }
  .form-select option:is(:hover, :focus) { background: var(--accent); }
}
.form-check { display: flex; align-items: center; gap: 8px; }
.form-check input:is([type="checkbox"], [type="radio"]) {
  width: 16px; height: 16px; margin: 0; flex: none; appearance: none; border: 1px solid var(--viz-focus);
  background: var(--background) center / 12px no-repeat; cursor: pointer;
}
.form-check input[type="checkbox"] { border-radius: var(--radius-small); }
.form-check input[type="radio"] { border-radius: 50%; }
.form-check input:checked { border-color: var(--blue); background-color: var(--blue); }
.form-check input[type="checkbox"]:checked { background-image: var(--viz-checkmark); }
.form-check input[type="radio"]:checked { box-shadow: inset 0 0 0 3px var(--background); }
.form-switch input[type="checkbox"] {
  width: 30px; height: 18px; border: 0; border-radius: var(--radius-full); background: var(--viz-focus);
}
.form-switch input[type="checkbox"]::before {
  display: block; width: 14px; height: 14px; margin: 2px; border-radius: 50%; background: #fff; content: ""; transition: translate 0.15s;
}
.form-switch input[type="checkbox"]:checked { background: var(--blue); }
.form-switch input[type="checkbox"]:checked::before { translate: 12px; }
.form-range { width: 100%; margin: 0; accent-color: var(--blue); cursor: pointer; }

.btn {
  display: inline-flex; align-items: center; justify-content: center; gap: 6px; min-height: 34px; padding: 6px 14px;
  border: 1px solid var(--viz-line); border-radius: var(--radius); background: var(--viz-surface); color: var(--viz-text);
  font: inherit; font-weight: var(--font-weight-medium); text-decoration: none; cursor: pointer;
}
.btn:hover { background: var(--viz-hover); }
.btn-primary { border-color: transparent; background: var(--primary); color: var(--primary-foreground); }
.btn-primary:hover { background: color-mix(in srgb, var(--primary) 88%, var(--background)); }
.btn-ghost { border-color: transparent; background: none; }
.btn-block { display: flex; width: 100%; }
.viz-tile {
  display: block; width: 100%; padding: 12px; border: 1px solid var(--viz-line); border-radius: var(--radius-large);
  background: var(--viz-surface); color: inherit; font: inherit; text-align: start; cursor: pointer;
}
.viz-tile:hover { background: var(--viz-hover); }
.viz-tile:is(.selected, [aria-pressed="true"], [aria-selected="true"]) { border-color: var(--blue); box-shadow: inset 0 0 0 1px var(--blue); }
:is(a, button, input, select, textarea, summary, [tabindex]):focus-visible { outline: 2px solid var(--viz-focus); outline-offset: 2px; }
:is(button, input, select, textarea):disabled { opacity: 0.5; cursor: not-allowed; }

.viz-dotted-background { background-image: radial-gradient(var(--viz-line) 1px, transparent 1px); background-size: 16px 16px; }

.viz-carousel { display: grid; gap: 12px; }
.viz-carousel-controls { display: flex; align-items: center; justify-content: center; gap: 8px; }
.viz-carousel-picker { display: flex; justify-content: center; gap: 6px; }
.viz-carousel-picker button { width: 8px; height: 8px; padding: 0; border: 0; border-radius: 50%; background: var(--viz-line); cursor: pointer; }
.viz-carousel-picker button:is([aria-current], [aria-selected="true"]) { background: var(--viz-text); }
.viz-carousel-count { color: var(--viz-text-muted); font-size: var(--font-size-small); font-variant-numeric: tabular-nums; }
.viz-carousel-name { font-weight: var(--font-weight-medium); }

@media (pointer: coarse) {
  .btn, .form-control, .form-select, .nav-link { min-height: 44px; }
  .viz-carousel-picker button { width: 14px; height: 14px; }
}
@supports (corner-shape: squircle) {
  .card, .widget, #widget, .viz-tile { corner-shape: squircle; border-radius: calc(var(--radius-large) * 1.4); }
}`

/** The utilities' own `display` rules would show elements that the page has hidden. */
export const VISUALIZATION_DEFAULTS = `<style data-corvana-visualization-defaults>
@layer corvana-visualization {
@layer utilities {${UTILITIES}
}
[hidden]:not([hidden="until-found" i]) { display: none; }
:root:not([data-theme="dark"]) {${LIGHT_PALETTE}
}
}
</style>`

/** The frame around a visualisation is as high as its page says here. */
export const SIZE_REPORTER = `<script>
(() => {
  const report = () => parent.postMessage({
    type: 'corvana-visualization-size',
    height: Math.max(document.documentElement?.scrollHeight ?? 0, document.body?.scrollHeight ?? 0),
  }, '*');
  report();
  addEventListener('load', report);
  new ResizeObserver(report).observe(document.documentElement);
})();
</script>`
