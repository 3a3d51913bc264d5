/**
 * The canvas, and how to add to it.
 *
 * **A line in `extensions.ts`** plugs in
 * - how a type of shape looks (`SHAPE_VIEWS`: a `ShapeUtil` of the kit, with `props` and defaults from
 *   `src/shared/canvas/`). What it is called stands in `shape-names.ts`. From then on "Add" offers it, if it has an entry in `toolbar/canvas-tools.tsx`;
 * - a component in place of one of the kit's (`CANVAS_KIT_COMPONENTS`);
 * - what lies over the drawing (`CANVAS_IN_FRONT`), and what needs the editor only (`CANVAS_COMPANIONS`).
 *
 * All of them are drawn inside the editor, so `useEditor()` of the kit works, and besides:
 *
 * ```tsx
 * const { active, holdEdits, noteEdit, tab } = useCanvasTask() // canvas-task.tsx: the Task, whether it is shown
 * useEffect(() => holdEdits(writeOpenCell), []) // called before every save, flush and close
 * placeInsertedContent(editor, { w, h }) // placement.ts: where new content goes
 * isCanvasInteractionBusy(editor) // interaction.ts: something is being dragged, so keep out of the way
 * consumeCanvasPointer(editor, event) // interaction.ts: keeps a control's events from the canvas
 * ```
 *
 * A menu or popover of `controls/` opens inside the canvas by itself, and keeps its keys. A field of your own keeps them with
 * `onKeyDownCapture={event => editor.markEventAsHandled(event)}`.
 *
 * A toolbar of a selected shape is a `CanvasElementToolbar` around a `CanvasAiToolbarSlot` (`element-toolbar/`);
 * its buttons, and the head of a panel, stand in `controls.tsx`.
 * A shape that shows a surface of the application, with full screen and a toolbar to move it by: `content/index.ts`.
 * What changes the looks of a shape calls `markStyleStep` first (`style/style-step.ts`), and what is dragged for it uses
 * `useDrag` beside it: the whole way is one undo step. Numbers, colours and fonts have their fields in `style/`, the panels
 * at the right edge their parts in `panels/PropertiesPanel.tsx`.
 * `canvasSessionOf(editor)` answers the open canvas to code that isn't drawn in it.
 *
 * A change of the kit's store is saved by itself. What is no edit (a size that follows its content) goes through
 * `editor.store.mergeRemoteChanges`: it is neither undone nor saved on its own.
 */

/** Loads the canvas kit. */
export const loadCanvasSurface = () =>
  import('./CanvasSurface.tsx').then(({ CanvasSurface }) => CanvasSurface)
