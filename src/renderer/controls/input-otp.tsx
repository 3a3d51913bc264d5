/*
 * Draws a code as a row of boxes over the one real input that OTPInput keeps. The library holds
 * the value and the selection and publishes a state per character through OTPInputContext, from
 * which each InputOTPSlot takes its own by index. The boxes must therefore stand inside InputOTP;
 * group and separator are layout only.
 */
import { OTPInput, OTPInputContext } from 'input-otp'
import { MinusIcon } from 'lucide-react'
import { type ComponentProps, useContext } from 'react'
import { cn } from './cn.ts'

/** A field for a code that is typed or pasted as one. */
export function InputOTP({ className, containerClassName, ...props }: ComponentProps<typeof OTPInput>) {
  // Here className goes to the real input and containerClassName to the element around it, so the
  // spacing of the groups belongs to the latter.
  return (
    <OTPInput
      data-slot="input-otp"
      containerClassName={cn('flex items-center gap-2 has-disabled:opacity-60', containerClassName)}
      className={cn('disabled:cursor-not-allowed', className)}
      {...props}
    />
  )
}

export function InputOTPGroup({ className, ...props }: ComponentProps<'div'>) {
  return <div data-slot="input-otp-group" className={cn('flex items-center', className)} {...props} />
}

export interface InputOTPSlotProps extends ComponentProps<'div'> {
  /** Which character of the code this place shows, from 0. */
  index: number
}

export function InputOTPSlot({ className, index, ...props }: InputOTPSlotProps) {
  // An index past the code's length finds no slot, and the box is then drawn empty.
  const slot = useContext(OTPInputContext)?.slots[index]
  // A box draws no left border unless it is the first, so neighbours share one line. The active
  // one is raised, or the next box would cover part of its outline. The caret is drawn by hand, as
  // the real input's own isn't seen in the boxes.
  return (
    <div
      data-slot="input-otp-slot"
      data-active={slot?.isActive}
      className={cn(
        'relative flex size-8 items-center justify-center border-input border-y border-r bg-background text-base tabular-nums',
        'outline-2 outline-transparent -outline-offset-1 first:rounded-l-md first:border-l last:rounded-r-md',
        'data-[active=true]:z-10 data-[active=true]:outline-ring',
        className,
      )}
      {...props}
    >
      {slot?.char}
      {slot?.hasFakeCaret && (
        <span className="pointer-events-none absolute h-4 w-px animate-caret bg-foreground" />
      )}
    </div>
  )
}

export function InputOTPSeparator({ className, ...props }: ComponentProps<'div'>) {
  // The dash is decoration and no part of the value, so it is hidden from screen readers.
  return (
    <div
      data-slot="input-otp-separator"
      aria-hidden
      className={cn('text-muted-foreground', className)}
      {...props}
    >
      <MinusIcon className="size-4" />
    </div>
  )
}
