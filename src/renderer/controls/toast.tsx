import { CircleAlertIcon, CircleCheckIcon, InfoIcon, TriangleAlertIcon } from 'lucide-react'
import type { ComponentProps, CSSProperties } from 'react'
import { Toaster as Primitive, toast } from 'sonner'
import { buttonVariants } from './button.tsx'
import { cn } from './cn.ts'
import { Spinner } from './spinner.tsx'

export { toast }

const tokens = {
  '--normal-bg': 'var(--popover)',
  '--normal-border': 'var(--border)',
  '--normal-text': 'var(--popover-foreground)',
  '--border-radius': 'var(--radius)',
  '--width': '340px',
  fontFamily: 'inherit',
} as CSSProperties

/**
 * The window's own buttons and the name of the Task stay free, and so does the line below, with a table's tools or what
 * can be done about a note that isn't saved. The first row is higher on macOS.
 */
const OFFSET = { left: 16, right: 16, top: 'calc(var(--workspace-header-height, 40px) + 48px)' }

/** The place where `toast()` shows its messages: one for each window, beside everything else. */
export function Toaster({ style, toastOptions, ...props }: ComponentProps<typeof Primitive>) {
  return (
    <Primitive
      // Below, they would lie over the buttons of a chat's message box.
      position="top-right"
      gap={8}
      offset={OFFSET}
      mobileOffset={OFFSET}
      containerAriaLabel="Notifications"
      icons={{
        success: <CircleCheckIcon className="size-4" />,
        info: <InfoIcon className="size-4" />,
        warning: <TriangleAlertIcon className="size-4" />,
        error: <CircleAlertIcon className="size-4 text-destructive" />,
        loading: <Spinner aria-hidden />,
      }}
      style={{ ...tokens, ...style }}
      toastOptions={{
        ...toastOptions,
        classNames: {
          toast: 'items-start! gap-2! p-3! text-sm! shadow-floating! has-data-close-button:pr-9!',
          icon: 'mt-0.5! mx-0! size-4!',
          title: 'font-medium! leading-5!',
          description: 'text-muted-foreground! leading-5! whitespace-pre-line!',
          actionButton: cn(buttonVariants({ size: 'sm' }), 'h-6! bg-primary! text-primary-foreground!'),
          closeButton: cn(
            buttonVariants({ size: 'icon-xs', variant: 'ghost' }),
            'top-3! right-3! left-auto! transform-none! rounded-sm! border-0! bg-transparent! hover:bg-accent!',
          ),
          cancelButton: cn(buttonVariants({ size: 'sm', variant: 'outline' }), 'h-6!'),
          ...toastOptions?.classNames,
        },
      }}
      {...props}
    />
  )
}
