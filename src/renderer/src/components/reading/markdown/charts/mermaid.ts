type Theme = 'dark' | 'neutral';

let mermaidThemeMode: Theme | null = null;

/** The renderer has one theme for the whole window; whoever draws first after a change sets it. */
export async function ensureMermaidInitialized(theme: Theme): Promise<typeof import('mermaid').default> {
  const { default: mermaid } = await import('mermaid');
  if (mermaidThemeMode !== theme) {
    mermaid.initialize({ startOnLoad: false, theme, securityLevel: 'strict' });
    mermaidThemeMode = theme;
  }
  return mermaid;
}
