import { TriangleAlert } from 'lucide-react';
import { Component, type ErrorInfo, type ReactNode } from 'react';

import { getLanguage } from '../../lib/language';
import { createLogger } from '../../lib/logger';

const log = createLogger('PartErrorBoundary');
const TEXT = { en: 'This part cannot be shown', zh: '这一部分无法显示' };

interface PartErrorBoundaryProps {
  children: ReactNode;
  /** The data that the part renders: a new value clears the error and renders it again. */
  resetOn?: unknown;
  /** What to show instead of the box, from the failure's message. */
  fallback?: (message: string) => ReactNode;
}

interface State {
  failure?: { error: unknown };
  resetOn: unknown;
}

/** An error boundary for one part of a screen, so that the rest of the screen survives its failure. */
export class PartErrorBoundary extends Component<PartErrorBoundaryProps, State> {
  override state: State = { resetOn: this.props.resetOn };

  static getDerivedStateFromError(error: unknown): Partial<State> {
    return { failure: { error } };
  }

  static getDerivedStateFromProps({ resetOn }: PartErrorBoundaryProps, state: State): State | null {
    return Object.is(resetOn, state.resetOn) ? null : { failure: undefined, resetOn };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    log.error('A part of the chat failed to render:', error, componentStack);
  }

  override render() {
    const { failure } = this.state;
    if (!failure) return this.props.children;
    const message = failure.error instanceof Error ? failure.error.message : String(failure.error);
    return this.props.fallback?.(message) ?? <FailureBox title={TEXT[getLanguage()]} message={message} />;
  }
}

interface FailureBoxProps {
  title: string;
  message: string;
  hint?: string;
}

/** The error message in the place of something that failed to render. */
export function FailureBox({ title, message, hint }: FailureBoxProps) {
  return (
    <div role="alert" className="failure-box">
      <TriangleAlert />
      <div>
        <strong>{title}</strong>
        <p>{message}</p>
        {hint && <small>{hint}</small>}
      </div>
    </div>
  );
}
