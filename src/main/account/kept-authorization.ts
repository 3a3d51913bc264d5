import type { ServiceAuthorization } from './cloud-auth-client.ts'

/** A request that begins with a token which is about to end would be refused on its way. */
const RENEWED_BEFORE_MS = 30_000

/** One authorisation serves many requests of the same user, until it is about to end or the cloud refuses it. */
export class KeptAuthorization {
  readonly #authorize: () => Promise<ServiceAuthorization>
  #asked: Promise<ServiceAuthorization> | undefined

  constructor(authorize: () => Promise<ServiceAuthorization>) {
    this.#authorize = authorize
  }

  async get({ refused }: { refused?: string } = {}): Promise<ServiceAuthorization> {
    const asked = this.#asked
    const known = await asked?.catch(() => undefined)
    const isUsable =
      known && known.token !== refused && Date.parse(known.expires_at) - Date.now() > RENEWED_BEFORE_MS
    if (isUsable && (await known.isCurrent())) return known
    // Of several who find it out at once, the first asks for all.
    if (this.#asked === asked) this.#asked = this.#authorize()
    return this.#asked ?? this.#authorize()
  }
}
