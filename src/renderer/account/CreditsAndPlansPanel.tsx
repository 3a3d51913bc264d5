/*
 * Shows the credit balance, the products on sale, the state of a purchase and the latest account
 * entries, either as a section of a page or in a dialog behind a balance button. Both read a
 * snapshot through `useCredits` and hand it to the same body, so what they show can't drift apart.
 * Clicks call the `credits` store, and the results come back through the snapshot; no component
 * here keeps purchase state of its own. Without a login user the body gives way to a sign-in
 * prompt.
 */
import { CoinsIcon, RefreshCwIcon } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { PROGRAM_AGENT_IDS, productNames } from '../../shared/agent-drivers.ts'
import { Badge } from '../controls/badge.tsx'
import { Button } from '../controls/button.tsx'
import { cn } from '../controls/cn.ts'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from '../controls/dialog.tsx'
import { Spinner } from '../controls/spinner.tsx'
import { useBrowserSignIn } from './browser-sign-in.ts'
import {
  type CreditAccount,
  type CreditEntry,
  type CreditProduct,
  formatCredits,
  formatProductPrice,
  ledgerReasonLabel,
  purchaseStatusMessage,
} from './credit-records.ts'
import { type CreditsSnapshot, credits, useCredits } from './credits-store.ts'
import { getLoginUser, useLoginSession } from './login-session.ts'

/** The user's credits, what more there is to buy, and what was used. */
export function CreditsAndPlansPanel() {
  // The product grid is in view from the start, so products are wanted as long as this is mounted.
  const view = useCredits({ isSeen: true, wantsProducts: true })
  return (
    <section aria-labelledby="credits-heading">
      <h2 className="mb-2 font-medium" id="credits-heading">
        Credits & plans
      </h2>
      <div className="rounded-xl bg-card p-4 ring-1 ring-border/70">
        <CreditsPanelBody view={view} />
      </div>
    </section>
  )
}

/** A run is charged when it has ended, and the cloud needs a moment for that. */
const SETTLED_AFTER_MS = 2_000

export interface CreditsButtonProps {
  /**
   * Passed on to `useCredits` as it is; the button itself is drawn either way.
   */
  isSeen: boolean
  /** Names the run that uses credits now. The balance is read again when it begins and when it has ended. */
  refreshKey: string | undefined
}

/** The balance as a small button, with the same behind it. */
export function CreditsButton({ isSeen, refreshKey }: CreditsButtonProps) {
  const [isOpen, setOpen] = useState(false)
  // The closed button needs the balance alone, so products are wanted only while the dialog is
  // open.
  const view = useCredits({ isSeen, wantsProducts: isOpen })
  // Starts with the key of the first render, so mounting in the middle of a run sets off no extra
  // refresh.
  const lastKey = useRef(refreshKey)
  useEffect(() => {
    if (refreshKey === lastKey.current) return undefined
    lastKey.current = refreshKey
    // No key means that the run has ended, so the read waits 2 seconds for the charge. A new key,
    // even one that directly follows another, is read without that wait.
    const timer = setTimeout(() => void credits.refresh(), refreshKey === undefined ? SETTLED_AFTER_MS : 0)
    // A run that begins within the 2 seconds cancels the waiting read, and its own takes the
    // place. Unmounting cancels it too.
    return () => clearTimeout(timer)
  }, [refreshKey])
  // Until the account is there the label is plain words, not a balance of zero. It also serves as
  // accessible name and title, so the button keeps its name where a narrow header hides the text.
  const label = view.account ? `${formatCredits(view.account.balance.balance)} credits` : 'Credits & plans'
  return (
    <Dialog open={isOpen} onOpenChange={setOpen}>
      <DialogTrigger asChild>
        <Button aria-label={label} className="tabular-nums" title={label} variant="ghost">
          <CoinsIcon />
          {/* In the narrow header of a chat the names of its conversations need the room. */}
          <span className="@max-[27rem]/chat-header:hidden">{label}</span>
        </Button>
      </DialogTrigger>
      <DialogContent className="max-h-[85vh] max-w-xl overflow-y-auto">
        <DialogHeader>
          <DialogTitle>Credits & plans</DialogTitle>
          <DialogDescription>Corvana Agent · models and workspace tools</DialogDescription>
        </DialogHeader>
        <CreditsPanelBody view={view} />
      </DialogContent>
    </Dialog>
  )
}

/**
 * Each part appears when its data is there. A missing account shows a dash, while the rest is
 * still drawn. The line about no plans also waits for loading to end, or it would appear while
 * products are on their way. The purchase box stays in the tree and is hidden by CSS while empty.
 * An error is added below and replaces nothing, so the last known balance stays readable.
 */
function CreditsPanelBody({ view }: { view: CreditsSnapshot }) {
  // `isBusy` locks buying and managing the subscription, `isLoading` just the refresh button.
  const { account, error, isBusy, isLoading, order, products, purchaseId } = view
  // Subscribing here swaps the prompt for the panel as soon as the session has a user, so the
  // prompt has nothing to report back.
  const isSignedIn = useLoginSession(getLoginUser) !== null
  if (!isSignedIn) return <CreditsSignInPrompt />
  return (
    <div className="flex flex-col gap-4">
      <div>
        <p className="text-muted-foreground text-xs">Available balance</p>
        <div className="flex items-center gap-1.5">
          <p className="font-semibold text-xl tabular-nums">
            {account ? formatCredits(account.balance.balance) : '—'}{' '}
            <span className="font-normal text-muted-foreground text-sm">credits</span>
          </p>
          <Button
            aria-label="Refresh credits"
            disabled={isLoading}
            size="icon-sm"
            title="Refresh credits"
            variant="ghost"
            onClick={credits.refresh}
          >
            <RefreshCwIcon className={cn(isLoading && 'animate-spin')} />
          </Button>
        </div>
        <p className="mt-1 text-muted-foreground text-xs">
          Use Corvana Agent with your Corvana account. Model requests use credits; your balance updates after
          each charge settles.
        </p>
      </div>
      <div aria-live="polite" className="rounded-lg bg-muted px-3 py-2 empty:hidden">
        {(purchaseId || order) && <p>{purchaseStatusMessage(order)}</p>}
        {order?.credit_entry_id && (
          <p className="select-text text-muted-foreground text-xs">Receipt · {order.credit_entry_id}</p>
        )}
      </div>
      {products.length > 0 && <CreditProductGrid isBusy={isBusy} products={products} />}
      {products.length === 0 && !isLoading && (
        <p className="text-muted-foreground">No plans are available right now. Refresh to check again.</p>
      )}
      {account?.subscription && (
        <Button
          className="h-auto self-start p-0"
          disabled={isBusy}
          variant="link"
          onClick={credits.manageSubscription}
        >
          Manage subscription
        </Button>
      )}
      {account && account.entries.length > 0 && <RecentCreditActivity account={account} />}
      {error && (
        <p aria-live="polite" className="text-destructive" role="alert">
          {error}
        </p>
      )}
    </div>
  )
}

/**
 * Cards are keyed by price, so one product at two prices needs two entries and gets two cards.
 * `isBusy` belongs to the whole grid: one purchase under way disables every button and puts a
 * spinner on each. `Boolean` around `expiry_days` matters, since React would print a bare 0; zero
 * and missing both leave the validity out.
 */
function CreditProductGrid({ isBusy, products }: { isBusy: boolean; products: readonly CreditProduct[] }) {
  return (
    <ul className="grid grid-cols-[repeat(auto-fill,minmax(13rem,1fr))] gap-3">
      {products.map(product => {
        // Any other kind counts as a top-up in the badge and button. The text beside the price
        // goes by `period` instead.
        const isPlan = product.kind === 'subscription_plan'
        return (
          <li key={product.stripe_price_id} className="flex flex-col gap-1 rounded-lg border p-3">
            <div className="flex items-start justify-between gap-2">
              <h3 className="min-w-0 break-words font-medium">{product.name}</h3>
              <Badge variant="secondary">{isPlan ? 'Plan' : 'Top up'}</Badge>
            </div>
            <p>
              <span className="font-semibold text-lg tabular-nums">{formatProductPrice(product)}</span>{' '}
              <span className="text-muted-foreground text-xs">
                {product.period ? `/ ${product.period}` : 'one time'}
              </span>
            </p>
            <p className="mb-2 text-muted-foreground text-xs">
              {formatCredits(product.credits)} credits
              {Boolean(product.expiry_days) && ` · valid for ${product.expiry_days} days`}
            </p>
            <Button
              aria-label={`${isPlan ? 'Choose plan' : 'Buy credits'}: ${product.name}`}
              className="mt-auto"
              disabled={isBusy}
              variant="outline"
              onClick={() => credits.buy(product)}
            >
              {isBusy && <Spinner aria-hidden />}
              {isPlan ? 'Choose plan' : 'Buy credits'}
            </Button>
          </li>
        )
      })}
    </ul>
  )
}

/**
 * Of eight entries the first five are shown, in the order in which the account lists them; nothing
 * here sorts.
 */
const SHOWN_ENTRIES = 5

/**
 * Has no text for an empty list, because the body mounts it only when there is at least one entry.
 */
function RecentCreditActivity({ account }: { account: CreditAccount }) {
  return (
    <div>
      <h3 className="mb-1 font-medium">Recent activity</h3>
      <ul className="divide-y divide-border/60">
        {account.entries.slice(0, SHOWN_ENTRIES).map(entry => (
          <CreditActivityRow key={entry.entry_id} entry={entry} />
        ))}
      </ul>
    </div>
  )
}

/**
 * The time appears in the user's own locale and time zone. A plus is put before gains alone: a
 * delta of 20 gets one, while zero and negative amounts go to `formatCredits` without it.
 */
function CreditActivityRow({ entry }: { entry: CreditEntry }) {
  return (
    <li className="flex items-center justify-between gap-4 py-2">
      <div>
        <p>{ledgerReasonLabel(entry.entry_type)}</p>
        <p className="text-muted-foreground text-xs">{new Date(entry.created_at).toLocaleString()}</p>
      </div>
      <span className="tabular-nums">
        {entry.delta > 0 && '+'}
        {formatCredits(entry.delta)}
      </span>
    </li>
  )
}

/** What waits for the sign-in sees it by itself. */
const nothingMore = () => undefined

/**
 * The click goes to `signIn.start` with its event, which carries the click count by which the
 * second half of a double click is ignored. The button is locked while the browser is being opened
 * or its answer taken up, but not in between, so a user who closed the browser page can try again.
 */
function CreditsSignInPrompt() {
  const signIn = useBrowserSignIn(nothingMore)
  return (
    <div className="flex flex-col items-start gap-3">
      <p className="text-muted-foreground">
        Sign in to buy a plan and use Corvana Agent. No {productNames(PROGRAM_AGENT_IDS, ' or ')} account is
        needed.
      </p>
      <Button disabled={signIn.busy} variant="outline" onClick={signIn.start}>
        Sign in to Corvana
      </Button>
      {signIn.error && (
        <p className="text-destructive" role="alert">
          {signIn.error}
        </p>
      )}
    </div>
  )
}
