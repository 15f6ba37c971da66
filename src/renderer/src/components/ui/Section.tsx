/*
 * Lays out settings as framed sections of labelled rows, and links the visible text to the
 * controls for assistive technology. `FormRow` derives ids from `useId`, puts them on its label
 * and description, and passes the references down through `RowLabelContext`. A control calls
 * `useRowLabel` with its own props and spreads the result, so it needs no label wiring of its own.
 */
import { createContext, type ReactNode, useContext, useId } from 'react';

interface SectionProps {
  title: string;
  icon?: ReactNode;
  description?: string;
  children?: ReactNode;
}

/** One titled, framed group of settings. */
export function Section({ title, icon, description, children }: SectionProps) {
  const titleId = useId();
  return (
    <section aria-labelledby={titleId} className="ui-card">
      <header className="border-b px-4 py-3">
        <div className="flex items-center gap-2.5">
          {icon && (
            <span className="grid size-6 shrink-0 place-items-center rounded-sm bg-primary/10 text-primary [&>svg]:size-3.5">
              {icon}
            </span>
          )}
          <h3 id={titleId} className="min-w-0 text-sm font-semibold">
            {title}
          </h3>
        </div>
        {description && <p className="mt-0.5 pl-8.5 text-xs text-muted-foreground">{description}</p>}
      </header>
      <div className="flex flex-col gap-4 p-4 max-sm:p-3">{children}</div>
    </section>
  );
}

interface RowLabel {
  'aria-labelledby'?: string;
  'aria-describedby'?: string;
}

/**
 * The empty default means that a control outside a `FormRow` gets no label attributes.
 */
export const RowLabelContext = createContext<RowLabel>({});

/** The accessible name that a control inherits from its `FormRow`, unless it brings its own. */
export function useRowLabel(own: object): RowLabel {
  const row = useContext(RowLabelContext);
  // `in` tests whether the key is there, not its value: a control that passes
  // `aria-label={undefined}` explicitly still loses the row's name.
  return 'aria-label' in own || 'aria-labelledby' in own || 'id' in own ? {} : row;
}

interface FormRowProps {
  label: ReactNode;
  description?: string;
  children?: ReactNode;
}

/** One labelled setting. */
export function FormRow({ label, description, children }: FormRowProps) {
  const id = useId();
  // Without a description its paragraph is not rendered, so the reference is left undefined rather
  // than pointing at a missing id.
  const names = {
    'aria-labelledby': `${id}label`,
    'aria-describedby': description ? `${id}description` : undefined,
  };
  return (
    <div role="group" {...names} className="flex min-w-0 flex-col gap-1.5">
      <div>
        <div id={`${id}label`} className="text-sm font-medium">
          {label}
        </div>
        {description && (
          <p id={`${id}description`} className="text-xs text-muted-foreground">
            {description}
          </p>
        )}
      </div>
      <RowLabelContext value={names}>{children}</RowLabelContext>
    </div>
  );
}
