/** Covers the whole window while the application gets ready. */
export function BrandLoadingScreen({ label }: { label: string }) {
  return (
    <div
      role="status"
      aria-label={label}
      className="fixed inset-0 z-[1000] flex flex-col items-center justify-center gap-4 bg-background text-foreground"
    >
      <p className="text-sm text-muted-foreground">{label}</p>
    </div>
  )
}
