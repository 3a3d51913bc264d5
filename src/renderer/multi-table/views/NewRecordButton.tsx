import { PlusIcon } from 'lucide-react'
import { Button } from '../../controls/button.tsx'
import { cn } from '../../controls/cn.ts'

export function NewRecordButton({ className, onClick }: { className?: string; onClick: () => void }) {
  return (
    <Button className={cn('text-muted-foreground', className)} variant="ghost" onClick={onClick}>
      <PlusIcon />
      New record
    </Button>
  )
}
