type Theme = 'dark' | 'neutral';

let mermaidThemeMode: Theme | null = null;

/** Mermaid has one global theme, so it is initialized again when the theme has changed. */
export async function ensureMermaidInitialized(theme: Theme): Promise<typeof import('mermaid').default> {
  const { default: mermaid } = await import('mermaid');
  if (mermaidThemeMode !== theme) {
    mermaid.initialize({ startOnLoad: false, theme, securityLevel: 'strict' });
    mermaidThemeMode = theme;
  }
  return mermaid;
}
