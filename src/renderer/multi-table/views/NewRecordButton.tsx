import { PlusIcon } from 'lucide-react'
import { Button } from '../../controls/button.tsx'
import { cn } from '../../controls/cn.ts'
import { whileRowsAreMeasured } from '../use-grid-focus.ts'

/** Stands below the records, and stays in view while it is pressed again and again. */
export function NewRecordButton({ className, onClick }: { className?: string; onClick: () => void }) {
  return (
    <Button
      className={cn('text-muted-foreground', className)}
      variant="ghost"
      onClick={({ currentTarget }) => {
        onClick()
        whileRowsAreMeasured(() => currentTarget.scrollIntoView({ block: 'nearest' }))
      }}
    >
      <PlusIcon />
      New record
    </Button>
  )
}
