import { FormattingToolbarExtension } from '@blocknote/core/extensions'
import {
  BasicTextStyleButton,
  FormattingToolbarController,
  useComponentsContext,
  useEditorState,
  useExtension,
} from '@blocknote/react'
import { CopyIcon, RemoveFormattingIcon } from 'lucide-react'
import { TextSelection } from 'prosemirror-state'
import { type ComponentType, useEffect, useMemo, useState } from 'react'
import {
  DropdownMenu,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../controls/dropdown-menu.tsx'
import { InlineRewriteControl, selectionMenuRow } from '../agent/InlineRewriteControl.tsx'
import type { DocumentEditor } from '../document-schema.ts'
import { titleBlockEnd } from '../headings/title-info.ts'
import { useDocumentEditor } from '../use-document-editor.ts'
import { ColorIcon, ColorItems, colorIconProps } from './ColorItems.tsx'
import { COLOR_STYLES, type RecentColor, readRecentDocumentColors, rememberRecentColor } from './colors.ts'
import { EditorMenuContent } from './EditorMenuContent.tsx'
import { LinkButton } from './LinkButton.tsx'
import { changeMenuState, isByMenuKey, useDocumentMenuState } from './menu-state.ts'

/** What stands in the menu below the formats, one line each. */
export const selectionMenuSections: Readonly<Record<string, ComponentType>> = {
  rewrite: InlineRewriteControl,
}

const CLEARED_STYLES = ['backgroundColor', 'bold', 'code', 'italic', 'strike', 'textColor', 'underline']

/** Words below the title that can be given a look. */
export function isFormattable(editor: DocumentEditor): boolean {
  const { doc, selection } = editor.prosemirrorState
  if (!(selection instanceof TextSelection) || selection.empty) return false
  if (selection.from < (titleBlockEnd(doc) ?? 0)) return false
  let hasCode = false
  let hasText = false
  doc.nodesBetween(selection.from, selection.to, node => {
    hasCode ||= node.type.spec.code === true
    hasText ||= node.isText
  })
  return hasText && !hasCode
}

function focusSelectionMenu({ portalElement }: DocumentEditor): void {
  portalElement?.querySelector<HTMLElement>('.document-selection-menu button')?.focus()
}

/** Stands beside selected words. The key for menus leads into it, Escape back to the text. */
export function SelectionMenuController() {
  const editor = useDocumentEditor()
  const toolbar = useExtension(FormattingToolbarExtension)
  const { blockMenuOpen, handlePressed, tableHandleMenuOpen } = useDocumentMenuState()
  const isSelected = useEditorState({ editor: editor as never, selector: () => isFormattable(editor) })
  const isAllowed = isSelected && !blockMenuOpen && !handlePressed && !tableHandleMenuOpen

  useEffect(() => {
    const element = editor.domElement
    if (!isAllowed || !element) return
    const open = (event: MouseEvent) => {
      const field = (event.target as Element).closest('input, select, textarea')
      if (event.defaultPrevented || field) return
      event.preventDefault()
      toolbar.store.setState(true)
      if (isByMenuKey(event)) requestAnimationFrame(() => focusSelectionMenu(editor))
    }
    element.addEventListener('contextmenu', open)
    return () => element.removeEventListener('contextmenu', open)
  }, [editor, isAllowed, toolbar])

  const floating = useMemo(
    () => ({
      elementProps: {
        onContextMenu: (event: React.MouseEvent) => event.preventDefault(),
        style: { zIndex: 40 },
      },
      // Above the words it would leap as soon as it becomes smaller or larger.
      useFloatingOptions: { placement: 'bottom-start' as const },
    }),
    [],
  )
  return isAllowed ? (
    <FormattingToolbarController floatingUIOptions={floating} formattingToolbar={SelectionMenu} />
  ) : null
}

function SelectionMenu() {
  const editor = useDocumentEditor()
  const Components = useComponentsContext()!
  useEffect(() => {
    changeMenuState(editor, { selectionMenuOpen: true })
    return () => changeMenuState(editor, { selectionMenuOpen: false })
  }, [editor])
  const keepSelection = (event: React.MouseEvent) => event.preventDefault()
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: A press on the menu must not end the selection.
    <div className="document-selection-menu" onMouseDown={keepSelection}>
      <Components.FormattingToolbar.Root className="bn-toolbar bn-formatting-toolbar document-selection-menu__formats">
        <DocumentColorPicker />
        <BasicTextStyleButton basicTextStyle="bold" />
        <BasicTextStyleButton basicTextStyle="italic" />
        <BasicTextStyleButton basicTextStyle="underline" />
        <BasicTextStyleButton basicTextStyle="strike" />
        <LinkButton />
        <BasicTextStyleButton basicTextStyle="code" />
        <Components.FormattingToolbar.Button
          className="bn-button"
          icon={<RemoveFormattingIcon className="size-4" />}
          label="Clear formatting"
          mainTooltip="Clear formatting"
          onClick={() => {
            editor.focus()
            editor.removeStyles(Object.fromEntries(CLEARED_STYLES.map(style => [style, true])) as never)
          }}
        />
      </Components.FormattingToolbar.Root>
      <div className="document-selection-menu__divider h-px bg-border" />
      <button
        className={`document-selection-menu__ask-ai m-1.5 ${selectionMenuRow}`}
        type="button"
        onClick={() => {
          editor.focus()
          // As the user's own key would: the editor's listeners write what is selected.
          document.execCommand('copy')
        }}
      >
        <CopyIcon aria-hidden className="size-4" />
        Copy
      </button>
      {Object.entries(selectionMenuSections).map(([name, Section]) => (
        <Section key={name} />
      ))}
    </div>
  )
}

function DocumentColorPicker() {
  const editor = useDocumentEditor()
  const Components = useComponentsContext()!
  const [recent, setRecent] = useState(readRecentDocumentColors)
  const styles = useEditorState({
    editor: editor as never,
    selector: () => editor.getActiveStyles() as { backgroundColor?: string; textColor?: string },
  })
  const current = { background: styles.backgroundColor ?? 'default', text: styles.textColor ?? 'default' }

  function choose(chosen: RecentColor) {
    const style = COLOR_STYLES[chosen.kind]
    if (chosen.color === 'default') editor.removeStyles({ [style]: '' } as never)
    else editor.addStyles({ [style]: chosen.color } as never)
    setRecent(rememberRecentColor(chosen))
  }

  return (
    <DropdownMenu modal={false}>
      <DropdownMenuTrigger asChild>
        <Components.FormattingToolbar.Button
          className="bn-button"
          data-test="colors"
          icon={<ColorIcon backgroundColor={current.background} textColor={current.text} />}
          label={editor.dictionary.formatting_toolbar.colors.tooltip}
          mainTooltip={editor.dictionary.formatting_toolbar.colors.tooltip}
        />
      </DropdownMenuTrigger>
      <EditorMenuContent className="max-h-80">
        {recent.length > 0 && (
          <>
            <DropdownMenuLabel>Recent colors</DropdownMenuLabel>
            {recent.map(entry => (
              <DropdownMenuItem
                key={`${entry.kind}-${entry.color}`}
                data-test={`${entry.kind}-color-${entry.color}`}
                onSelect={() => choose(entry)}
              >
                <ColorIcon {...colorIconProps(entry)} />
                Recent color
              </DropdownMenuItem>
            ))}
            <DropdownMenuSeparator />
          </>
        )}
        <ColorItems current={current} onChoose={choose} />
      </EditorMenuContent>
    </DropdownMenu>
  )
}
