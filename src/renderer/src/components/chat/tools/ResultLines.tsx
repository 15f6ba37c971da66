/*
 * Stateless components that give tool results a common look: the caller supplies all wording, and
 * they add only an icon, a colour or a text style.
 */
import { CircleCheck, CircleX } from 'lucide-react';
import type { ReactNode } from 'react';

import { classNames } from '../../../lib/class-names';
import { Spinner } from '../../ui/EmptyState';
import { LongText } from '../../ui/LongText';

/** Building blocks of all tool results: running, done, failed, and plain text. */

export const RunningLine = ({ children }: { children: ReactNode }) => (
  <p className="flex items-center gap-2 text-muted-foreground">
    <Spinner />
    {children}
  </p>
);

/**
 * Unlike in RunningLine, the content may wrap, so several pieces fit into a narrow card.
 */
export const DoneLine = ({ children }: { children: ReactNode }) => (
  <p className="flex flex-wrap items-center gap-x-2">
    <CircleCheck className="text-success" />
    {children}
  </p>
);

/**
 * An empty detail draws no second paragraph, just as a missing one does.
 */
export const FailedLine = ({ title, detail }: { title: string; detail?: string }) => (
  <div className="text-destructive">
    <p className="flex items-center gap-2 font-medium">
      <CircleX />
      {title}
    </p>
    {detail && <p className="mt-1 pl-6 text-muted-foreground">{detail}</p>}
  </div>
);

/**
 * Takes a string only, not elements.
 */
export const RawText = ({ className, children }: { className?: string; children: string }) => (
  <LongText className={classNames('raw-text', className)}>{children}</LongText>
);
