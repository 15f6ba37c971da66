import { type ReactNode, useId, useMemo } from 'react';

import { useInTurn } from '../../../hooks/useInTurn';
import { classNames } from '../../../lib/class-names';
import { useText } from '../../../lib/language';
import { EChart } from '../../ui/EChart';
import { PartErrorBoundary } from '../../ui/PartErrorBoundary';
import { CHART_TEXT } from './chart-texts';

interface CardFrameProps {
  title: string;
  /** Stands at the right of the title. */
  actions?: ReactNode;
  className?: string;
  children: ReactNode;
}

export function CardFrame({ title, actions, className, children }: CardFrameProps) {
  const titleId = useId();
  return (
    <section aria-labelledby={titleId} className={classNames('ui-card flex min-w-0 flex-col p-4', className)}>
      <header className="mb-2 flex min-h-6 items-center justify-between gap-2">
        <h2 id={titleId} className="truncate text-sm font-medium">
          {title}
        </h2>
        {actions}
      </header>
      {children}
    </section>
  );
}

interface ChartCardProps extends Omit<CardFrameProps, 'children'> {
  /** Pass the same object until the data or the theme changes. */
  option: object;
  /** Pixels; more when a taller card stands beside it. */
  height: number;
  /** Why there is nothing between the axes. */
  emptyReason?: 'noTag' | 'noSharedTag' | 'noFullFolder' | false;
}

export function ChartCard({ option, height, emptyReason, ...frame }: ChartCardProps) {
  // Without animations, which would repaint the charts already drawn while the next ones are being made.
  const still = useMemo(() => ({ animation: false, ...option }), [option]);
  const shown = useInTurn(still);
  const text = useText(CHART_TEXT);
  return (
    <CardFrame {...frame}>
      <div className="relative flex-1" style={{ minHeight: height }}>
        {shown && (
          <PartErrorBoundary resetOn={shown}>
            <EChart option={shown} className="absolute inset-0" label={frame.title} />
          </PartErrorBoundary>
        )}
        {emptyReason && (
          <p className="pointer-events-none absolute inset-0 grid place-items-center text-center text-sm text-muted-foreground">
            {text[emptyReason]}
          </p>
        )}
      </div>
    </CardFrame>
  );
}
