import type { ReactNode } from 'react';

interface ViewHeadingProps {
  title: ReactNode;
  icon?: ReactNode;
  /** What the view is for. */
  description?: ReactNode;
  /** Buttons at the right end. */
  children?: ReactNode;
}

/** The title of a view, or of its first column. */
export function ViewHeading({ title, icon, description, children }: ViewHeadingProps) {
  return (
    <header>
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
        <h2 className="flex min-w-0 items-center gap-2 text-lg font-semibold [&>svg]:size-4.5 [&>svg]:text-primary">
          {icon}
          {title}
        </h2>
        {children && <div className="ml-auto flex items-center gap-2">{children}</div>}
      </div>
      {description && <p className="mt-1 text-sm text-muted-foreground">{description}</p>}
    </header>
  );
}
