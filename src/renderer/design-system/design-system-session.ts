import {
  type DesignSystemDocument,
  defaultDesignSystemDocument,
  normalizeDesignSystemDocument,
  type TokenValues,
} from '../../shared/design-system/design-system-document.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { ValueStore } from '../base/value-store.ts'
import { ResourceSession } from '../surface/resource-session.ts'
import type { TextStore } from '../surface/stored-text.ts'
import { emitDesignSystemTokens } from './design-tokens.ts'
import { REGISTRY_THEME_TOKENS } from './registry-data.ts'

/** A dragged colour is saved, and told to whoever draws with it, when it rests. */
const REST_MS = 200

/** The open content of a design-system Task. */
export class DesignSystemSession {
  readonly tokens = new ValueStore<TokenValues>(REGISTRY_THEME_TOKENS)
  readonly resource: ResourceSession
  #document: DesignSystemDocument = defaultDesignSystemDocument()
  /** What others draw with by now. */
  #told: TokenValues | undefined
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(tab: WorkspaceTab, options: { store?: TextStore } = {}) {
    this.resource = new ResourceSession(
      tab,
      {
        noun: 'design system',
        format: 'json',
        read: text => this.#show(parse(text)),
        write: () => JSON.stringify({ ...this.#document, registryTokens: this.tokens.get() }),
        merge: (theirs, base) => this.#merge(parse(theirs), parse(base)),
        connect: () => () => this.#tell(),
        opened: () => {
          this.#told ??= this.tokens.get()
        },
      },
      { delay: REST_MS, ...options },
    )
  }

  readonly setToken = (name: string, value: string): void => {
    if (this.tokens.get()[name] === value) return
    this.tokens.set({ ...this.tokens.get(), [name]: value })
    this.resource.changed()
    this.#tellSoon()
  }

  #show(document: DesignSystemDocument): void {
    this.#document = document
    this.tokens.set(tokensOf(document))
    this.#tellSoon()
  }

  /** What was changed here since stays, also where somebody else has changed other colours. */
  #merge(theirs: DesignSystemDocument, base: DesignSystemDocument): void {
    const old = tokensOf(base)
    const edited = Object.entries(this.tokens.get()).filter(([name, value]) => old[name] !== value)
    this.#show({ ...theirs, registryTokens: { ...tokensOf(theirs), ...Object.fromEntries(edited) } })
  }

  #tellSoon(): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => this.#tell(), REST_MS)
  }

  #tell(): void {
    clearTimeout(this.#timer)
    const tokens = this.tokens.get()
    const { id, projectId } = this.resource.tab
    if (!this.#told || this.#told === tokens || projectId === undefined) return
    this.#told = tokens
    emitDesignSystemTokens(projectId, id, tokens)
  }
}

const tokensOf = ({ registryTokens = REGISTRY_THEME_TOKENS }: DesignSystemDocument): TokenValues =>
  registryTokens

function parse(text: string | undefined): DesignSystemDocument {
  try {
    return normalizeDesignSystemDocument(text === undefined ? undefined : JSON.parse(text))
  } catch {
    return defaultDesignSystemDocument()
  }
}
