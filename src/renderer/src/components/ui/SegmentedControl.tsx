import { classNames } from '../../lib/class-names';
import { useRowLabel } from './Section';
import type { Choice } from './Tabs';

interface SegmentedControlProps<Value extends string | number> {
  /** Undefined while it is not known: no button is chosen then. */
  value: Value | undefined;
  options: Choice<Value>[];
  /** Called on every click, also on the chosen button. */
  onChange: (value: Value) => void;
  'aria-label'?: string;
  className?: string;
}

/** A row of buttons of which one is chosen. */
export function SegmentedControl<Value extends string | number>({
  value,
  options,
  onChange,
  className,
  ...rest
}: SegmentedControlProps<Value>) {
  return (
    <div
      role="group"
      className={classNames('flex w-fit max-w-full flex-wrap gap-0.5 rounded-md bg-muted p-0.5', className)}
      {...useRowLabel(rest)}
      {...rest}
    >
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          aria-pressed={option.value === value}
          onClick={() => onChange(option.value)}
          className="flex h-7 items-center gap-1.5 rounded-sm px-3 text-sm whitespace-nowrap text-muted-foreground transition-colors select-none hover:text-foreground aria-pressed:bg-popover aria-pressed:font-medium aria-pressed:text-foreground aria-pressed:shadow-raised dark:aria-pressed:bg-secondary [&>svg]:size-3.5"
        >
          {option.icon}
          {option.label}
        </button>
      ))}
    </div>
  );
}
