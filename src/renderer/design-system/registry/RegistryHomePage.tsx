/*
 * Draws the registry's start page: three short lists of items, a card with a configuration to
 * copy, and a closing text with shortcuts. It keeps no state of its own. Rows and shortcuts pass
 * an item's name or `TOKENS_PAGE` to `onSelect`, and the parent then swaps the page. The page is
 * memoized, so it is spared a new render as long as the parent hands in the same callback.
 */
import { ChevronRightIcon, PaletteIcon } from 'lucide-react'
import { memo } from 'react'
import { Button } from '../../controls/button.tsx'
import {
  Card,
  CardAction,
  CardContent,
  CardDescription,
  CardHeader,
  CardTitle,
} from '../../controls/card.tsx'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '../../controls/tabs.tsx'
import type { RegistryItemType } from '../registry-data.ts'
import { matchingItems, REGISTRY_SIDEBAR_GROUPS, TOKENS_PAGE } from './registry-menu.ts'

/**
 * Shown as text and not parsed here. The `pre` block keeps line breaks and spaces, so the
 * indentation inside this literal is what the reader sees and copies; do not indent it to suit the
 * code around it.
 */
const MCP_CONFIGURATION = `{
  "mcpServers": {
    "shadcn": {
      "command": "npx -y shadcn@canary registry:mcp",
      "env": { "REGISTRY_URL": "local://registry.json" }
    }
  }
}`

/** Short lists; the sidebar leads to the rest. */
const SHOWN_ITEMS = 5

/**
 * `type` does double duty: it picks the sidebar group that gives heading and icon, and it filters
 * the rows. `onSelect` gets the item's name, not the title on display.
 */
interface ListCardProps {
  description: string
  type: RegistryItemType
  onSelect: (name: string) => void
}

/**
 * Shows the first five matches at most; a shorter list appears whole, and the rest is reached
 * through the sidebar.
 */
function ListCard({ description, onSelect, type }: ListCardProps) {
  // The `!` relies on a sidebar group for each type passed in, here block, ui and component. For a
  // type without one, `find` gives `undefined` and the destructuring throws while rendering.
  // `icon` is renamed to `Icon` because JSX takes a lowercase tag for an HTML element.
  const { icon: Icon, label } = REGISTRY_SIDEBAR_GROUPS.find(group => group.type === type)!
  return (
    <Card>
      <CardHeader>
        <CardTitle>{label}</CardTitle>
        <CardDescription>{description}</CardDescription>
        <CardAction>
          <Icon className="size-4 text-muted-foreground" />
        </CardAction>
      </CardHeader>
      <CardContent className="px-2">
        <ul>
          {matchingItems(type)
            .slice(0, SHOWN_ITEMS)
            .map(({ name, title }) => (
              <li key={name}>
                <button
                  type="button"
                  className="focus-ring-inset flex h-8 w-full items-center justify-between rounded-md px-2 text-left hover:bg-accent hover:text-accent-foreground"
                  onClick={() => onSelect(name)}
                >
                  {title}
                  <ChevronRightIcon className="size-4 text-muted-foreground" />
                </button>
              </li>
            ))}
        </ul>
      </CardContent>
    </Card>
  )
}

/** What the registry holds, and how it is used elsewhere. */
export const RegistryHomePage = memo(function RegistryHomePage({
  onSelect,
}: {
  /**
   * Receives an item's name from the lists, the literal "blank" from the text link, or
   * `TOKENS_PAGE` from the button, all through the same callback.
   */
  onSelect: (selection: string) => void
}) {
  return (
    <>
      <header className="flex flex-col gap-1">
        <h2 className="font-semibold text-2xl">Registry</h2>
        <p className="text-muted-foreground">
          Distributes design-system tokens, custom components, hooks, pages and other files to any React
          project.
        </p>
      </header>
      <ListCard
        description="Pre-built blocks kits for consistent, repeatable generations"
        type="registry:block"
        onSelect={onSelect}
      />
      <div className="grid @2xl:grid-cols-2 items-start gap-4">
        <ListCard
          description="Reusable UI primitives to build your components"
          type="registry:ui"
          onSelect={onSelect}
        />
        <ListCard
          description="Compound components using common patterns"
          type="registry:component"
          onSelect={onSelect}
        />
      </div>
      <McpCard />
      <Card>
        <CardHeader>
          <CardTitle>About</CardTitle>
        </CardHeader>
        <CardContent className="flex flex-col items-start gap-3">
          <p>
            This registry serves as a central repository for all UI components and blocks used in your
            applications. It helps maintain consistency across your products and speeds up development by
            providing ready-to-use components.
          </p>
          <p>
            To get begin, start with a block (like the{' '}
            <button
              type="button"
              className="focus-ring rounded-sm underline underline-offset-2"
              onClick={() => onSelect('blank')}
            >
              blank block
            </button>
            ) and inspect individual UI primitives or components from the menu.
          </p>
          <Button variant="outline" onClick={() => onSelect(TOKENS_PAGE)}>
            <PaletteIcon />
            View Design Tokens
          </Button>
        </CardContent>
      </Card>
    </>
  )
})

/**
 * The tabs change only the sentence that says where the configuration goes. The code block stands
 * outside them, so it stays the same for both editors. As a function declaration this is hoisted,
 * so the page above can use it.
 */
function McpCard() {
  return (
    <Card>
      <CardHeader>
        <CardTitle>MCP</CardTitle>
        <CardDescription>
          Integrate this registry with AI IDEs using Model Context Protocol (MCP) using the following
          configuration. This uses the registry's theme tokens and CSS variables with the shadcn command-line
          tool.
        </CardDescription>
      </CardHeader>
      <CardContent className="flex flex-col gap-3">
        <Tabs defaultValue="cursor">
          <TabsList>
            <TabsTrigger value="cursor">Cursor</TabsTrigger>
            <TabsTrigger value="windsurf">Windsurf</TabsTrigger>
          </TabsList>
          <TabsContent value="cursor">
            Click Add to Cursor or copy and paste the code into <Path>.cursor/mcp.json</Path>
          </TabsContent>
          <TabsContent value="windsurf">
            Copy and paste the code into <Path>.codeium/windsurf/mcp_config.json</Path>
          </TabsContent>
        </Tabs>
        <pre className="select-text whitespace-pre-wrap rounded-lg bg-muted p-3 font-mono text-xs">
          {MCP_CONFIGURATION}
        </pre>
      </CardContent>
    </Card>
  )
}

/**
 * Takes a plain string as its child, so the type checker rejects nested elements inside a path.
 */
function Path({ children }: { children: string }) {
  return <code className="rounded-sm bg-muted px-1 py-0.5 font-mono text-xs">{children}</code>
}
