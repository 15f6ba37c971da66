import { create } from 'zustand';

export interface PreviewTab {
  /** The tab's key: a path as it was opened, or the address of a web page. */
  filePath: string;
  /** What the tab is called. */
  fileName: string;
  kind?: 'web';
  url?: string;
}

interface FilePreviewState {
  previewTabs: PreviewTab[];
  /** The key of the active tab. */
  activePreviewFile: string | null;
  /** A counter: incrementing it makes the panel reload its file. */
  previewRefreshTrigger: number;
}

const NOTHING_OPEN: FilePreviewState = {
  previewTabs: [],
  activePreviewFile: null,
  previewRefreshTrigger: 0,
};

/** The store of the preview tabs beside the conversation: files and web pages. */
export const useFilePreviewState = create<FilePreviewState>(() => NOTHING_OPEN);

export const openFilePreview = (filePath: string): void => open({ filePath, fileName: nameOfFile(filePath) });

const nameOfFile = (path: string): string => path.split(/[/\\]/).at(-1) || path;

export const openWebPreview = (url: string): void =>
  open({ filePath: url, fileName: (URL.canParse(url) && new URL(url).hostname) || url, kind: 'web', url });

function open(tab: PreviewTab): void {
  useFilePreviewState.setState(({ previewTabs }) => ({
    previewTabs: previewTabs.some(({ filePath }) => filePath === tab.filePath)
      ? previewTabs
      : [...previewTabs, tab],
    activePreviewFile: tab.filePath,
  }));
}

export const hasFilePreview = (path: string): boolean =>
  useFilePreviewState.getState().previewTabs.some(({ filePath }) => filePath === path);

/** Lets the tab of a moved file follow it. */
export function moveFilePreview(from: string, to: string): void {
  const { previewTabs, activePreviewFile } = useFilePreviewState.getState();
  if (!hasFilePreview(from)) return;
  useFilePreviewState.setState({
    previewTabs: previewTabs
      .filter(({ filePath }) => filePath !== to)
      .map((tab) => (tab.filePath === from ? { ...tab, filePath: to, fileName: nameOfFile(to) } : tab)),
    activePreviewFile: activePreviewFile === from ? to : activePreviewFile,
  });
}

export function closeFilePreview(key: string): void {
  useFilePreviewState.setState(({ previewTabs, activePreviewFile }) => ({
    previewTabs: previewTabs.filter(({ filePath }) => filePath !== key),
    activePreviewFile: activePreviewFile === key ? null : activePreviewFile,
  }));
}

export const closeAllFilePreview = (): void =>
  useFilePreviewState.setState({ previewTabs: [], activePreviewFile: null });

export function setPreviewRefreshTrigger(value: number | ((previous: number) => number)): void {
  useFilePreviewState.setState(({ previewRefreshTrigger }) => ({
    previewRefreshTrigger: typeof value === 'function' ? value(previewRefreshTrigger) : value,
  }));
}

/** Reloads the file in view when it has changed in the vault. Its tab may have been opened with the full path. */
export function refreshChangedPreview(path: string): void {
  const shown = useFilePreviewState.getState().activePreviewFile?.replaceAll('\\', '/');
  const changed = path.replaceAll('\\', '/');
  if (shown === changed || shown?.endsWith(`/${changed}`)) setPreviewRefreshTrigger((count) => count + 1);
}
