import { CheckIcon } from 'lucide-react'
import { Command, CommandEmpty, CommandInput, CommandItem, CommandList } from '../../controls/command.tsx'
import { useDocumentEditor } from '../use-document-editor.ts'
import { BlockPopover } from './BlockPopover.tsx'
import { CODE_BLOCK_LANGUAGES } from './code-languages.ts'
import { chooseCodeLanguage } from './code-tools.ts'

const matches = (id: string, search: string, names: string[] = []) =>
  [id, ...names].join(' ').toLowerCase().includes(search.trim().toLowerCase()) ? 1 : 0

/** The languages that code can be written in. */
export function CodeLanguageMenu() {
  const editor = useDocumentEditor()
  return (
    <BlockPopover
      align="end"
      anchor=".corvana-code-block-language-button"
      className="w-56 overflow-hidden p-0"
      escapesToAnchor
      name="language"
    >
      {(blockId, close) => {
        const current = editor.getBlock(blockId)?.props as { language?: string } | undefined
        return (
          <Command defaultValue={current?.language} filter={matches} label="Code language">
            <CommandInput placeholder="Search languages…" />
            <CommandList className="max-h-64 p-1" label="Code language">
              <CommandEmpty>No language found.</CommandEmpty>
              {Object.entries(CODE_BLOCK_LANGUAGES).map(([id, { aliases = [], name }]) => (
                <CommandItem
                  key={id}
                  keywords={[name, ...aliases]}
                  value={id}
                  onSelect={() => {
                    close()
                    chooseCodeLanguage(editor, blockId, id)
                  }}
                >
                  <span className="flex-1">{name}</span>
                  {id === current?.language && <CheckIcon />}
                </CommandItem>
              ))}
            </CommandList>
          </Command>
        )
      }}
    </BlockPopover>
  )
}
