import { Component, type CSSProperties, type ErrorInfo, type ReactNode } from 'react';

import { localeOf, useLanguage } from '../lib/language';
import { createLogger } from '../lib/logger';

const log = createLogger('error-boundary');

const TEXT = {
  en: {
    title: 'This screen could not be shown',
    advice: 'The error is in the log (main.log). A restart usually helps.',
  },
  zh: {
    title: '页面渲染出错',
    advice: '错误已写入日志（main.log）。重启应用通常可以恢复。',
  },
};

interface State {
  failure?: { error: unknown };
}

/** The window's outermost error boundary: replaces a screen that failed to render with an error page until a reload. */
export class ErrorBoundary extends Component<{ children: ReactNode }, State> {
  override state: State = {};

  static getDerivedStateFromError(error: unknown): State {
    return { failure: { error } };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    log.error('A screen failed to render:', error, componentStack);
    reportError(error); // into main.log, which the page's own logger does not reach
  }

  override render() {
    return this.state.failure ? <FailurePage error={this.state.failure.error} /> : this.props.children;
  }
}

// Styled inline and with colours of its own: the style sheet or the theme may be what failed.
const PAGE: CSSProperties = {
  boxSizing: 'border-box',
  height: '100%',
  overflow: 'auto',
  padding: '64px 32px',
  background: '#fafaf8',
  color: '#1a1a2e',
  font: '14px/1.6 system-ui, "PingFang SC", "Microsoft YaHei", "Noto Sans CJK SC", sans-serif',
};
const COLUMN: CSSProperties = { maxWidth: 640, margin: '0 auto' };
const MESSAGE: CSSProperties = {
  margin: '24px 0 0',
  padding: 16,
  border: '1px solid #e5e5df',
  borderRadius: 8,
  background: '#fff',
  color: '#575769',
  font: '12px/1.6 ui-monospace, Consolas, monospace',
  whiteSpace: 'pre-wrap',
  overflowWrap: 'anywhere',
};

function FailurePage({ error }: { error: unknown }) {
  const language = useLanguage();
  return (
    <div role="alert" lang={localeOf(language)} style={PAGE}>
      <div style={COLUMN}>
        <h1 style={{ margin: '0 0 8px', fontSize: 20, fontWeight: 600 }}>{TEXT[language].title}</h1>
        <p style={{ margin: 0 }}>{TEXT[language].advice}</p>
        <pre style={MESSAGE}>{error instanceof Error ? error.message : String(error)}</pre>
      </div>
    </div>
  );
}
