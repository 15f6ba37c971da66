import { Copy, Files, Globe, Maximize2, Minimize2, RotateCw } from 'lucide-react';
import { useCallback, useEffect, useRef, useState } from 'react';
import { toast } from 'sonner';

import { describeFailure } from '../../../../../shared/describe-failure';
import { FAILURES, isFailure } from '../../../../../shared/failures';
import { findPresentPath } from '../../../hooks/chat/useDeliverables';
import type { PreviewTab } from '../../../hooks/chat/useFilePreviewState';
import { classNames } from '../../../lib/class-names';
import { coverWindow } from '../../../lib/cover-window';
import { getLanguage, useLanguage, useText } from '../../../lib/language';
import { Badge } from '../../ui/Badge';
import { IconButton } from '../../ui/Button';
import { EmptyState } from '../../ui/EmptyState';
import { followWikiLink } from '../follow-wiki-link';
import { getFileLanguage, isMarkdownPath } from './file-language';
import { FilePreviewSkeleton } from './FilePreviewSkeleton';
import { NoteMarkdownPreview } from './NoteMarkdownPreview';
import { PreviewTabStrip } from './PreviewTabStrip';
import { useFileText } from './use-file-text';
import { WebPreview } from './WebPreview';

const TEXT = {
  en: {
    noTab: 'Choose a tab to read it',
    emptyFile: 'This file is empty',
    refresh: 'Refresh',
    copy: 'Copy content',
    maximize: 'Maximize',
    restore: 'Restore',
    vaultRoot: 'Vault root',
    noteMissing: (name: string) => `Note not found: ${name}`,
    linkToNothing: 'This wiki-link target does not exist yet',
    // What the agent wrote there is shown until the program ends, but its tab and its card remain.
    outsideVault: 'This file lies outside the vault and cannot be shown here. Open it with another program.',
  },
  zh: {
    noTab: '选择一个标签页以预览',
    emptyFile: '空文件',
    refresh: '刷新',
    copy: '复制内容',
    maximize: '最大化',
    restore: '还原',
    vaultRoot: '知识库根目录',
    noteMissing: (name: string) => `未找到笔记：${name}`,
    linkToNothing: '该双链目标尚不存在',
    outsideVault: '此文件不在知识库内，无法在此显示。请用其他程序打开。',
  },
};

interface FilePreviewPanelProps {
  tabs: PreviewTab[];
  activeFilePath: string | null;
  /** Opens a tab for this path, or brings its tab to the front. */
  onSelectTab: (filePath: string) => void;
  onCloseTab: (filePath: string) => void;
  onCloseAll: () => void;
  /** Changes when the active file has to be read again. */
  refreshTrigger: number;
  /** The person has to see the conversation now: the panel does not cover it. */
  isConversationNeeded: boolean;
}

/** Files and web pages beside the conversation, each in a tab. */
export function FilePreviewPanel({ refreshTrigger, isConversationNeeded, ...strip }: FilePreviewPanelProps) {
  const [isMaximized, setIsMaximized] = useState(false);
  if (isConversationNeeded && isMaximized) setIsMaximized(false);
  const panel = useRef<HTMLElement>(null);
  useEffect(() => (isMaximized && panel.current ? coverWindow(panel.current) : undefined), [isMaximized]);
  // A link that was followed or a tab that was closed takes the focus with it, and Escape would reach nothing.
  useEffect(() => {
    if (isMaximized && document.activeElement === document.body) panel.current?.focus();
  });
  const [reloads, setReloads] = useState(0);
  const [webReloads, setWebReloads] = useState(0);
  const tab = strip.tabs.find(({ filePath }) => filePath === strip.activeFilePath);
  const filePath = tab?.kind === 'web' ? undefined : tab?.filePath;
  const file = useFileText(filePath, `${refreshTrigger} ${reloads}`);
  const isMissing = file.error?.includes('ENOENT') && file.path === filePath;
  useEffect(() => {
    if (isMissing && filePath !== undefined) void findPresentPath(filePath); // then the tab has another path
  }, [isMissing, filePath]);
  const { onSelectTab } = strip;
  const openWikiLink = useCallback(
    (target: string, heading?: string) =>
      followWikiLink(target, heading, {
        from: filePath ?? '',
        openNote: onSelectTab,
        onMissing: () => {
          const { noteMissing, linkToNothing } = TEXT[getLanguage()];
          toast.error(noteMissing(target), { description: linkToNothing });
        },
      }),
    [onSelectTab, filePath],
  );
  const language = useLanguage();
  const text = TEXT[language];
  if (strip.tabs.length === 0) return null;

  const refresh = () => (tab?.kind === 'web' ? setWebReloads(webReloads + 1) : setReloads(reloads + 1));
  const copy = () => void navigator.clipboard.writeText(file.text).catch(() => {});
  const body = () => {
    if (!tab) return <EmptyState icon={<Files />} title={text.noTab} className="h-full" />;
    if (tab.kind === 'web') {
      return <WebPreview key={tab.filePath} url={tab.url ?? tab.filePath} refreshSignal={webReloads} />;
    }
    if (file.error) {
      const reason = isFailure(file.error, FAILURES.outsideVault)
        ? text.outsideVault
        : describeFailure(file.error, language);
      return <p className="p-8 text-center text-sm text-destructive">{reason}</p>;
    }
    if (file.text) {
      return <NoteMarkdownPreview content={file.text} filePath={file.path} onWikiLinkClick={openWikiLink} />;
    }
    if (!file.isLoading)
      return <p className="p-8 text-center text-sm text-muted-foreground">{text.emptyFile}</p>;
    return (
      <div className="px-6 py-5">
        <FilePreviewSkeleton filePath={filePath} />
      </div>
    );
  };

  return (
    <section
      ref={panel}
      className={classNames(
        'flex flex-col bg-background',
        // Maximizing only changes the style: an embedded page (iframe) that is moved in the DOM would reload.
        isMaximized ? 'fixed inset-0 z-overlay outline-none' : 'size-full',
      )}
      // It keeps the focus after a click, for Escape.
      {...(isMaximized && { role: 'dialog', 'aria-modal': true, 'aria-label': tab?.fileName, tabIndex: -1 })}
      onKeyDown={({ key, defaultPrevented }) => {
        // A diagram that was opened from here handles Escape itself.
        if (key === 'Escape' && !defaultPrevented) setIsMaximized(false);
      }}
    >
      <PreviewTabStrip {...strip} />
      <div className="flex h-9 shrink-0 items-center gap-2 border-b px-3 text-xs text-muted-foreground">
        {tab && <Place tab={tab} />}
        <div className="ml-auto flex shrink-0">
          {tab && (
            <IconButton label={text.refresh} className="size-7" disabled={file.isLoading} onClick={refresh}>
              <RotateCw className={file.isLoading ? 'animate-spin' : undefined} />
            </IconButton>
          )}
          {filePath !== undefined && (
            <IconButton label={text.copy} className="size-7" disabled={!file.text} onClick={copy}>
              <Copy />
            </IconButton>
          )}
          <IconButton
            label={isMaximized ? text.restore : text.maximize}
            className="size-7"
            disabled={isConversationNeeded}
            onClick={() => setIsMaximized(!isMaximized)}
          >
            {isMaximized ? <Minimize2 /> : <Maximize2 />}
          </IconButton>
        </div>
      </div>
      {/* The key resets the scroll position for another file. */}
      <div key={file.path} className="min-h-0 flex-1 overflow-y-auto">
        {body()}
      </div>
    </section>
  );
}

/** URL of a page, or the folder of a file. */
function Place({ tab: { kind, url, filePath } }: { tab: PreviewTab }) {
  const { vaultRoot } = useText(TEXT);
  if (kind === 'web') {
    return (
      <span className="flex min-w-0 items-center gap-1.5" data-tip={url}>
        <Globe className="size-3.5" />
        <span className="truncate">{url}</span>
      </span>
    );
  }
  return (
    <span className="flex min-w-0 items-center gap-2" data-tip={filePath}>
      <span className="truncate">{getParentPath(filePath) || vaultRoot}</span>
      {!isMarkdownPath(filePath) && <Badge className="uppercase">{getFileLanguage(filePath)}</Badge>}
    </span>
  );
}

/** The folder of a file, without the slash that an absolute path begins with. */
export const getParentPath = (path?: string | null): string =>
  (path ?? '').split(/[/\\]/).filter(Boolean).slice(0, -1).join('/');
