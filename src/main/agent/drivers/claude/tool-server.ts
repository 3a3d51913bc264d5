import type { McpSdkServerConfigWithInstance } from '@anthropic-ai/claude-agent-sdk'
import { toolsForSurface } from '../../../../shared/agent-tools/index.ts'
import type { DriverRunRequest } from '../driver.ts'
import { TOOL_CALL_TIMEOUT_MS, type ToolBridge } from '../tool-bridge.ts'

export const TOOL_SERVER = 'corvana'

type Surface = Pick<DriverRunRequest, 'toolHost' | 'toolSurface'>

export const toolServerNames = ({ toolHost, toolSurface }: Surface): string[] =>
  toolsForSurface(toolSurface, toolHost).map(({ name }) => `mcp__${TOOL_SERVER}__${name}`)

/**
 * The workspace's tools as a server inside this process. The library's own way takes schemas of one kind only, so the
 * two handlers are set by hand and the catalogue's schemas go out as they are.
 */
export async function createToolServer(
  { toolHost, toolSurface }: Surface,
  call: ToolBridge['call'],
): Promise<McpSdkServerConfigWithInstance> {
  const [{ createSdkMcpServer }, { CallToolRequestSchema, ListToolsRequestSchema }] = await Promise.all([
    import('@anthropic-ai/claude-agent-sdk'),
    import('@modelcontextprotocol/sdk/types.js'),
  ])
  const config = createSdkMcpServer({
    name: TOOL_SERVER,
    version: '0.1.0',
    // The bridge ends a call first, with a reason that the agent can read.
    timeout: TOOL_CALL_TIMEOUT_MS + 60_000,
  })
  const { server } = config.instance
  server.registerCapabilities({ tools: {} })
  server.setRequestHandler(ListToolsRequestSchema, () => ({
    tools: toolsForSurface(toolSurface, toolHost).map(({ name, description, inputSchema, annotations }) => ({
      name,
      description,
      inputSchema: inputSchema as { type: 'object' },
      annotations: { ...annotations },
    })),
  }))
  server.setRequestHandler(CallToolRequestSchema, async ({ params }, { signal }) => {
    const result = await call(params.name, params.arguments ?? {}, signal)
    return { content: [{ type: 'text', text: JSON.stringify(result) }], isError: !result.success }
  })
  return config
}
