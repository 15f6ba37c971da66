/** The question that a step asks. */
export const StepHeading = ({ title, subtitle }: { title: string; subtitle?: string }) => (
  <header className="text-center">
    <h1 className="text-2xl font-semibold tracking-tight">{title}</h1>
    {subtitle && <p className="mt-1.5 text-base text-balance text-muted-foreground">{subtitle}</p>}
  </header>
);
