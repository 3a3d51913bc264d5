import { createHash, randomBytes } from 'node:crypto'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { CloudUser } from '../src/shared/cloud-account.ts'
import {
  MODELS,
  type ModelAnswer,
  type ModelRequest,
  readModelRequest,
  repeat,
  streamModelAnswer,
} from './model-service.ts'

/*
 * Stands in for the maker's cloud on loopback: the API with its models, the web site where signing in and out begins, and
 * the identity provider. It is as strict as the real one, so a sign-in works only with the verifier that belongs to its challenge.
 */

export const ADA: CloudUser = {
  email: 'ada@example.com',
  emailVerified: true,
  id: 'user_ada',
  image: null,
  name: 'Ada Lovelace',
}

/** What is for sale. */
const PACK = {
  amount_cents: 1999,
  credit_type: 'purchased',
  credits: 500,
  currency: 'usd',
  kind: 'credit_pack',
  name: '500 credits',
  stripe_price_id: 'price_500',
}

const PRICES = {
  cache_read_credits_per_mtok: 1,
  cache_write_credits_per_mtok: 10,
  input_credits_per_mtok: 10,
  output_credits_per_mtok: 50,
}

interface Answer {
  status?: number
  body?: unknown
}
type Handler = (request: {
  body: string
  name: string
  token: string | undefined
}) => Answer | Promise<Answer>

const random = () => randomBytes(32).toString('base64url')
const REFUSED: Answer = { status: 401, body: {} }

export class StandInCloud {
  /** Every request so far, as "POST /api/auth/sign-out". */
  readonly requests: string[] = []
  /** Answers put here, by request, come before the cloud's own. */
  readonly answers: Record<string, Handler> = {}
  readonly #codes = new Map<string, { challenge: string; user: CloudUser }>()
  readonly #sessions = new Map<string, CloudUser>()
  readonly #services = new Map<string, CloudUser>()
  /** Credits, of whoever is signed in. */
  balance = 1200
  /** What the models answer. */
  answerOf: (request: ModelRequest) => ModelAnswer | Promise<ModelAnswer> = repeat
  /** What the models were asked so far, and how many of the answers didn't come to their end. */
  readonly asked: ModelRequest[] = []
  unfinished = 0
  readonly #orders = new Map<string, object>()

  private constructor(
    readonly address: string,
    readonly server: Server,
  ) {}

  static async start(): Promise<StandInCloud> {
    const server = createServer(async (request, response) => {
      if (request.method === 'POST' && /^\/v1\/(messages|chat\/completions)$/.test(request.url ?? '')) {
        await cloud.#speak(request, response)
        return
      }
      const { body = {}, status = 200 } = await cloud.#answer(request)
      response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(body))
    })
    await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
    const cloud = new StandInCloud(`http://127.0.0.1:${(server.address() as AddressInfo).port}`, server)
    return cloud
  }

  /** The settings that lead the application here. */
  get env(): Record<string, string> {
    return {
      CORVANA_CLOUD_API_URL: this.address,
      CORVANA_CLOUD_SITE_URL: this.address,
      CORVANA_CLOUD_LOGOUT_URL: this.address,
    }
  }

  async close(): Promise<void> {
    this.server.closeAllConnections()
    await new Promise(resolve => this.server.close(resolve))
  }

  /** The user signs in on the page that the application has opened. Answers the link that leads back. */
  signIn(page: string, user = ADA): string {
    const url = new URL(page)
    const challenge = url.searchParams.get('challenge')
    if (url.origin !== this.address || url.pathname !== '/auth/desktop' || !challenge) {
      throw new Error(`This is no sign-in page: ${page}`)
    }
    const code = random()
    this.#codes.set(code, { challenge, user })
    return `corvana://auth?${new URLSearchParams({ code, challenge })}`
  }

  /** The same for the page on which the browser signs out. */
  signOut(page: string): string {
    const url = new URL(page)
    const asked = new URLSearchParams(url.hash.slice(1))
    const isExpected =
      url.pathname === '/auth/logout/start' &&
      url.search === '' &&
      asked.get('logout') === `${this.address}/v2/logout?client=corvana`
    if (!isExpected) throw new Error(`This is no sign-out page: ${page}`)
    return `${asked.get('scheme')}://auth-logout?${new URLSearchParams({ nonce: asked.get('nonce') ?? '' })}`
  }

  /** The user pays on the page that the application has opened. Answers the receipt's number. */
  pay(page: string): string {
    const purchaseId = new URL(page).pathname.split('/').at(-1) ?? ''
    if (!this.#orders.has(purchaseId)) throw new Error(`This is no payment page: ${page}`)
    const receipt = `entry_${purchaseId}`
    const paid = { credit_entry_id: receipt, credit_status: 'fulfilled', status: 'paid' }
    this.#orders.set(purchaseId, { ...this.#orders.get(purchaseId), ...paid })
    this.balance += PACK.credits
    return receipt
  }

  /** A token as the application gets it, for requests beside it. */
  issueToken(user = ADA): string {
    const token = random()
    this.#services.set(token, user)
    return token
  }

  /** The tokens that were given out so far hold no longer. */
  endTokens(): void {
    this.#services.clear()
  }

  /** Ends every session, as the user can from another device. */
  endSessions(): void {
    this.#sessions.clear()
  }

  async #speak(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { body, name, token } = await this.#read(request)
    const isAnthropic = name.endsWith('/messages')
    const asked = readModelRequest(body)
    const { protocol } = MODELS.find(({ model }) => model === asked.model) ?? {}
    if (!this.#services.has(token ?? '') || isAnthropic !== (protocol === 'anthropic-messages')) {
      response.writeHead(401).end('{}')
      return
    }
    response.on('close', () => {
      if (!response.writableFinished) this.unfinished += 1
    })
    this.asked.push(asked)
    const answer = this.balance > 0 ? await this.answerOf(asked) : { status: 402 }
    if ('status' in answer) response.writeHead(answer.status, answer.headers).end('{}')
    else await streamModelAnswer(response, asked, answer)
  }

  async #read(request: IncomingMessage): Promise<{ body: string; name: string; token: string | undefined }> {
    const name = `${request.method} ${request.url}`
    this.requests.push(name)
    let body = ''
    for await (const part of request.setEncoding('utf8')) body += part
    return { body, name, token: /^Bearer (.+)$/.exec(request.headers.authorization ?? '')?.[1] }
  }

  async #answer(request: IncomingMessage): Promise<Answer> {
    const { body, name, token } = await this.#read(request)
    // Every order has an address of its own.
    const own = this.#own[name] ?? this.#own[name.replace(/[^/]+$/, '*')]
    const handler = this.answers[name] ?? own
    return handler ? handler({ body, name, token }) : { status: 404, body: {} }
  }

  /** A sign-in is answered only then. */
  signInsWaitFor: Promise<void> | undefined

  readonly #own: Record<string, Handler> = {
    'POST /api/auth/desktop/exchange': async ({ body }) => {
      await this.signInsWaitFor
      const { code, verifier } = JSON.parse(body)
      const issued = this.#codes.get(code)
      this.#codes.delete(code)
      const challenge = createHash('sha256').update(verifier).digest('base64url')
      if (issued?.challenge !== challenge) return REFUSED
      const token = random()
      this.#sessions.set(token, issued.user)
      return { body: { token, user: asApiUser(issued.user) } }
    },
    'GET /api/auth/get-session': ({ token }) => {
      const user = this.#sessions.get(token ?? '')
      return user ? { body: { user: asApiUser(user) } } : REFUSED
    },
    'GET /api/auth/token': ({ token }) => {
      const user = this.#sessions.get(token ?? '')
      if (!user) return REFUSED
      return {
        body: { token: this.issueToken(user), expires_at: new Date(Date.now() + 300_000).toISOString() },
      }
    },
    'POST /api/auth/sign-out': () => ({
      body: { ok: true, logout_url: `${this.address}/v2/logout?client=corvana` },
    }),
    'GET /v1/me/balance': this.#forUser(() => ({
      balance: this.balance,
      by_type: { purchased: this.balance },
    })),
    'GET /v1/me/entries?limit=20': this.#forUser(() => ({ entries: null })),
    'GET /v1/me/subscription': this.#forUser(() => null),
    'POST /v1/me/subscription/portal': this.#forUser(() => ({
      portal_url: 'https://billing.stripe.com/p/session/ada',
    })),
    'GET /v1/models': this.#forUser(() => ({ models: MODELS.map(model => ({ ...model, ...PRICES })) })),
    'GET /v1/products': this.#forUser(() => ({ products: [PACK] })),
    'POST /v1/orders': this.#forUser(body => {
      if (JSON.parse(body).stripe_price_id !== PACK.stripe_price_id) throw new Error('This is not for sale.')
      const purchase_id = `order_${this.#orders.size + 1}`
      const order = { credit_status: 'pending', credits: PACK.credits, purchase_id, status: 'pending' }
      this.#orders.set(purchase_id, order)
      return { checkout_url: `https://checkout.stripe.com/c/pay/${purchase_id}`, purchase_id }
    }),
    'GET /v1/orders/*': this.#forUser((_, name) => this.#orders.get(name.split('/').at(-1) ?? '')),
  }

  #forUser(answer: (body: string, name: string) => unknown): Handler {
    return ({ body, name, token }) =>
      this.#services.has(token ?? '') ? { body: answer(body, name) } : REFUSED
  }
}

const asApiUser = ({ email, emailVerified, id, image, name }: CloudUser) => ({
  email,
  email_verified: emailVerified,
  image,
  name,
  user_id: id,
})
