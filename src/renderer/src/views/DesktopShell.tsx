/*
 * Renders the main window and joins what its views share: settings, model lists, the cloud
 * account, dialogs and events from the main process. On mount an effect reads the settings, the
 * account and the model lists in that order and then sets isLoaded, from which screen() chooses
 * the loading screen, the vault selector, the onboarding or the workspace. In the workspace
 * activeTab is what was asked for and shownTab what is drawn, and the entries of `views` hand the
 * shared state to views that are fetched on demand. Choosing a vault raises openedVaults, which
 * mounts the views that depend on it anew.
 */
import {
  Fragment,
  type ReactNode,
  Suspense,
  useDeferredValue,
  useEffect,
  useEffectEvent,
  useMemo,
  useState,
} from 'react';
import { toast } from 'sonner';

import { describeFailure } from '../../../shared/describe-failure';
import { textList } from '../../../shared/values';
import { followConfirmations } from '../components/chat/cards/confirmation/pending-confirmations';
import { announceCommands } from '../components/chat/tools/shell/announce-commands';
import { FolderDialog } from '../components/desktop/FolderDialog';
import { GlobalSearchModal } from '../components/desktop/GlobalSearchModal';
import { AppHeader } from '../components/desktop/navigation/AppHeader';
import { DesktopNavigation } from '../components/desktop/navigation/DesktopNavigation';
import { getTabs, type TabId } from '../components/desktop/navigation/tabs';
import { QuickCapture } from '../components/desktop/QuickCapture';
import { Says } from '../components/desktop/toasts/Says';
import { Toaster } from '../components/desktop/toasts/Toaster';
import { VaultActivityNotifier } from '../components/desktop/toasts/VaultActivityNotifier';
import { WaitingNotice } from '../components/desktop/toasts/WaitingNotice';
import { VaultSelector } from '../components/desktop/VaultSelector';
import { OnboardingWizard, type OnboardingResult } from '../components/onboarding/OnboardingWizard';
import { announceRuns } from '../components/schedules/announce-runs';
import { announceLeftOutTools } from '../components/settings/mcp/announce-left-out';
import { ModelEditDialog } from '../components/settings/models/ModelEditDialog';
import { ModelFetchDialog } from '../components/settings/models/ModelFetchDialog';
import { ProviderEditDialog } from '../components/settings/providers/ProviderEditDialog';
import { Screens } from '../components/ui/Screens';
import { ChatSkeleton, LoadingScreen } from '../components/ui/Skeleton';
import type { FoundText } from '../hooks/chat/open-conversations';
import { followQueuedSends } from '../hooks/chat/queued-sends';
import { followSubagents } from '../hooks/chat/useSubagentStream';
import { useCloudAuth } from '../hooks/useCloudAuth';
import { useModelProviderSettings } from '../hooks/useModelProviderSettings';
import { useRailExpanded } from '../hooks/useRailExpanded';
import { selectModel, useSelectedModel } from '../hooks/useSelectedModel';
import { useWindowSettings } from '../hooks/useWindowSettings';
import { fetchedView } from '../lib/fetched-view';
import { forgetImages } from '../lib/image-cache';
import { getLanguage, useLanguage } from '../lib/language';
import { createLogger } from '../lib/logger';
import { reportUnsaved } from '../lib/report-unsaved';
import { learnVision } from '../services/learn-vision';
import { changeModelLists, loadModelLists, useModelLists } from '../services/model-lists';
import { getDesktopContentFrameClassName } from './desktop-shell-layout';
import { TEXT } from './desktop-shell-texts';

const logger = createLogger('DesktopShell');

/** The views of the window by the ids of their tabs. */
const VIEWS = {
  chat: fetchedView(async () => (await import('./ChatView')).ChatView),
  schedules: fetchedView(async () => (await import('./SchedulesView')).SchedulesView),
  inbox: fetchedView(async () => (await import('./InboxView')).InboxView),
  notes: fetchedView(async () => (await import('./NotesView')).NotesView),
  agent: fetchedView(async () => (await import('./AgentView')).AgentView),
  mcp: fetchedView(async () => (await import('./McpSettingsPanel')).McpSettingsPanel),
  tools: fetchedView(async () => (await import('./ToolsView')).ToolsView),
  skills: fetchedView(async () => (await import('./SkillsView')).SkillsView),
  dashboard: fetchedView(async () => (await import('./DashboardView')).DashboardView),
  memory: fetchedView(async () => (await import('./MemoryView')).MemoryView),
  channels: fetchedView(async () => (await import('./ChannelsView')).ChannelsView),
  showcase: fetchedView(async () => (await import('./ComponentShowcase')).ComponentShowcase),
  settings: fetchedView(async () => (await import('./SettingsView')).SettingsView),
};

/** Views with forms of the settings. */
const FORM_TABS: readonly TabId[] = ['mcp', 'channels', 'settings'];

/** The chat, unless the address names another view, as in "?view=settings", for screenshots and tests. */
const FIRST_TAB: TabId = getTabs([new URLSearchParams(location.search).get('view') ?? ''])[0]?.id ?? 'chat';
/**
 * Called twice: here, to start the download early, and again before isLoaded is set, so that the
 * loading screen gives way to a view that has arrived. A failure must not break that second chain,
 * hence the empty catch.
 */
const fetchFirstView = () => VIEWS[FIRST_TAB].fetch().catch(() => {}); // rendering loads it again and reports the error
void fetchFirstView();

/**
 * Reports a vault that cannot be opened (disk not connected, folder renamed): an empty window would look as if all
 * notes were lost.
 */
async function reportVault(changeVault: () => Promise<boolean>): Promise<void> {
  const { initError } = await window.api.dbGetStatus();
  if (!initError) return;
  // A cancelled folder dialog gives false, and reportVault then asks for the status again before
  // it shows the toast once more. The message thus comes back until a folder is chosen or the
  // status has no error.
  const change = async () => {
    const hasChosen = await changeVault();
    if (!hasChosen) await reportVault(changeVault); // the click has closed the toast
  };
  const action = {
    label: <Says say={(language) => TEXT[language].chooseFolder} />,
    onClick: () => void change(),
  };
  // The texts are functions of the language inside Says, not finished strings, because an endless
  // toast can outlast a change of language.
  toast.error(<Says say={(language) => TEXT[language].vaultNotOpened} />, {
    description: <Says say={(language) => describeFailure(initError, language)} />,
    duration: Infinity,
    action,
  });
}

/** Names the settings files that could not be read and were kept under other names. */
async function reportUnreadableSettings(): Promise<void> {
  const files = textList(await window.api.getConfig('unreadableSettingsFiles'));
  if (files.length === 0) return;
  // The stored list is cleared only when the toast is dismissed, so a window closed before that
  // finds the names again at the next start. If clearing fails, the only result is that the
  // message is shown again.
  const forget = () => void window.api.setConfig('unreadableSettingsFiles', undefined).catch(() => {});
  toast.error(<Says say={(language) => TEXT[language].settingsUnreadable} />, {
    description: files.join('\n'),
    duration: Infinity,
    onDismiss: forget,
  });
}

/** The main window: reads the settings that its views share, and shows the screen that they call for. */
export function DesktopShell() {
  const language = useLanguage();
  const text = TEXT[language];
  // `change` gathers what the hook returns besides these two, that is, the functions that change
  // single settings.
  const { settings, loadSettings, ...change } = useWindowSettings();
  const { models, providers, defaultModelId } = useModelLists();
  const { aiService, selectedModel, selectedModelId } = useSelectedModel();
  const dialogs = useModelProviderSettings(text);
  // The rest, `account`, is spread onto DesktopNavigation as it is, so a field added to the hook
  // becomes a prop there too.
  const { hydrateCloudAuth, handleCloudSignIn, handleCloudSignOut, ...account } = useCloudAuth(text);

  const [isLoaded, setIsLoaded] = useState(false);
  const [isOnboarding, setIsOnboarding] = useState(false);
  // Used only as a React key, so its value has no meaning beyond being different. The first vault
  // chosen takes it from 0 to 1, and the views keyed by it are mounted again. The settings keep
  // the key 0, because the vault is changed from there and their forms should stay.
  const [openedVaults, setOpenedVaults] = useState(0);
  const [isCapturing, setIsCapturing] = useState(false);
  const [isSearching, setIsSearching] = useState(false);
  const [isRailExpanded, setIsRailExpanded] = useRailExpanded();
  const [activeTab, setActiveTab] = useState(FIRST_TAB);
  const shownTab = useDeferredValue(activeTab); // the last view stays until the next one has been fetched
  // The chat puts this back to null through onSwitchConversationConsumed. Without that, asking for
  // the same conversation a second time would be no change of the prop.
  const [pendingConversationId, setPendingConversationId] = useState<string | null>(null);
  const [pendingFoundText, setPendingFoundText] = useState<FoundText>();
  // Memoised for its identity: the inbox runs an effect whenever this object changes, and a new
  // one on each render would run it each time. With no model selected, both ids are empty strings.
  const aiConfig = useMemo(() => {
    const { providerId = '', modelId = '' } = selectedModel ?? {};
    return { providerId, modelId, language };
  }, [selectedModel, language]);
  // True just while the workspace is the screen on show, so the search shortcut can rely on its
  // dialog being mounted.
  const isWorking = isLoaded && settings.vaultPath !== '' && !isOnboarding;

  const chooseVault = (path: string) => {
    // Not the lists of this render: the toast about a missing vault keeps a function from before they were read.
    setIsOnboarding((shown) => shown || useModelLists.getState().models.length === 0);
    // Images are forgotten before the count goes up, so that the views mounted anew do not start
    // with pictures cached for the previous vault.
    void change.chooseVault(path).then(() => {
      forgetImages();
      setOpenedVaults((count) => count + 1);
    });
  };
  // Tells whether a folder was chosen, not whether its vault could be opened: the opening is
  // started by chooseVault and not awaited here.
  const changeVault = async () => {
    const path = await window.api.selectFolder();
    if (path) chooseVault(path);
    return path !== null;
  };
  // As an effect event it calls the changeVault of the latest render without being a dependency of
  // the loading effect. With changeVault as a dependency, the whole load would run again after
  // each render.
  const reportProblems = useEffectEvent((vaultPath: string) => {
    // Neither report is awaited, so a slow answer does not hold up the loading. Without a vault
    // path there is nothing to open, and the vault selector is shown instead.
    void reportUnreadableSettings();
    if (vaultPath) void reportVault(changeVault);
  });

  useEffect(() => {
    const load = async () => {
      // Outside the desktop app there is no bridge to read from. The function then ends early, and
      // the chain below still sets isLoaded.
      if (!window.api) return;
      const vaultPath = await loadSettings();
      reportProblems(vaultPath);
      hydrateCloudAuth(await window.api.getConfig('cloudAuth'));
      const stored = await loadModelLists();
      // A vault without models starts the onboarding. With an empty path the result is false even
      // when there are no models, because the vault selector comes first and chooseVault then
      // makes the same decision.
      setIsOnboarding(vaultPath !== '' && stored.models.length === 0);
    };
    // Asks for the language at the time of the failure. The `text` of this closure belongs to the
    // render that started the load, and the settings may have changed the language since.
    const showFailure = (error: unknown) => {
      logger.error('Failed to load config:', error);
      toast.error(TEXT[getLanguage()].configLoadFailed);
    };
    // The catch stands before the two last steps on purpose: after a failed load the first view is
    // still fetched and isLoaded still set. At the end of the chain it would leave the window on
    // the loading screen.
    void load()
      .catch(showFailure)
      .then(fetchFirstView)
      .then(() => setIsLoaded(true));
  }, [loadSettings, hydrateCloudAuth]);

  // The arrow has no braces, so what the subscription returns becomes the cleanup of the effect.
  // The subscriptions below work the same way, and without the bridge the effect returns
  // undefined.
  useEffect(() => window.api?.onOpenQuickCapture(() => setIsCapturing(true)), []);
  // Passes the path of the changed file, unlike chooseVault, which calls forgetImages without one.
  useEffect(() => window.api?.onVaultFileEvent(({ path }) => forgetImages(path)), []);
  useEffect(() => window.api && followConfirmations(), []);
  useEffect(() => window.api && followSubagents(), []);
  // After those two, because it lets the main process repeat the events that they need.
  useEffect(() => window.internal && followQueuedSends(aiService), [aiService]);
  // Only then is the language of the window known. The events of missed runs wait for the listener.
  useEffect(() => (isLoaded ? announceRuns() : undefined), [isLoaded]);
  useEffect(() => (isLoaded ? announceCommands() : undefined), [isLoaded]);
  useEffect(() => window.api && announceLeftOutTools(), []);

  useEffect(() => {
    const takeKey = (event: KeyboardEvent) => {
      // Takes Ctrl+K and Cmd+K. The default is prevented on the other screens as well, where the
      // shortcut then does nothing.
      if (event.key !== 'k' || !(event.ctrlKey || event.metaKey)) return;
      event.preventDefault();
      if (isWorking) setIsSearching(true);
    };
    // takeKey closes over isWorking, so the listener is exchanged whenever that value changes.
    window.addEventListener('keydown', takeKey);
    return () => window.removeEventListener('keydown', takeKey);
  }, [isWorking]);

  // React batches the three updates, so the chat gets the id and the found text in one render. A
  // call without `found` also clears the text left by an earlier search.
  const openConversation = (id: string, found?: FoundText) => {
    setActiveTab('chat');
    setPendingConversationId(id);
    setPendingFoundText(found);
  };
  // The wizard promises to overwrite nothing when it is run again.
  const defaultModel = models.find(({ id }) => id === defaultModelId);
  // A result without a provider leaves the lists alone. With one, a default that still names an
  // existing model is kept, while an id whose model is gone counts as no default, because the
  // lookup above finds nothing.
  const finishOnboarding = async ({ action, provider, models: added, defaultModelId }: OnboardingResult) => {
    if (provider) {
      // Builds the new lists from `stored`, not from the lists of this render, so that entries
      // saved in the meantime are kept.
      await changeModelLists((stored) => ({
        // Replaces entries with the same id, because the button may be pressed twice or again after a failure.
        providers: [...stored.providers.filter(({ id }) => id !== provider.id), provider],
        models: [...stored.models.filter(({ id }) => id !== defaultModelId), ...added],
        defaultModelId: defaultModel ? stored.defaultModelId : defaultModelId,
      }));
      // Follows the same condition as the stored default, so whoever already had one keeps the
      // selected model too.
      if (!defaultModel) selectModel(defaultModelId);
      // Starts after the lists are stored and is not awaited: the wizard closes at once, and a
      // failure is only logged.
      for (const model of added) {
        learnVision(provider, model).catch((error: unknown) => logger.warn('Vision is not known:', error));
      }
    }
    // Not reached when storing the lists fails. The rejection goes to reportUnsaved, and the
    // wizard stays open for another try.
    setIsOnboarding(false);
    if (action === 'configure') setActiveTab('settings');
  };

  // Functions instead of elements, so that a view is created only when Screens asks for its tab.
  // The Record type makes a tab without an entry a type error.
  const views: Record<TabId, () => ReactNode> = {
    chat: () => (
      <VIEWS.chat
        aiService={aiService}
        models={models}
        providers={providers}
        selectedModelId={selectedModelId}
        defaultModelId={defaultModelId}
        onSelectModel={selectModel}
        onOpenSettings={() => setActiveTab('settings')}
        onEditModel={dialogs.handleEditModel}
        pendingSwitchConversationId={pendingConversationId}
        pendingFoundText={pendingFoundText}
        onSwitchConversationConsumed={() => setPendingConversationId(null)}
        conversationPreviewLines={settings.conversationPreviewLines}
      />
    ),
    schedules: () => <VIEWS.schedules onOpenConversation={openConversation} />,
    inbox: () => <VIEWS.inbox aiConfig={aiConfig} inboxPath={settings.inboxPath} />,
    notes: () => <VIEWS.notes />,
    agent: () => <VIEWS.agent />,
    mcp: () => <VIEWS.mcp />,
    tools: () => <VIEWS.tools />,
    skills: () => <VIEWS.skills />,
    dashboard: () => <VIEWS.dashboard />,
    memory: () => <VIEWS.memory models={models} onOpenConversation={openConversation} />,
    channels: () => <VIEWS.channels />,
    showcase: () => <VIEWS.showcase />,
    // The settings are spread first, so a prop written out below wins over a setting of the same
    // name.
    settings: () => (
      <VIEWS.settings
        {...settings}
        onChangeVault={changeVault}
        onInboxPathChange={change.changeInboxPath}
        onSaveInboxPath={() => change.saveInboxPath(text.inboxPathSaved)}
        onThemeChange={change.changeTheme}
        onColorThemeChange={change.changeColorTheme}
        onDensityChange={change.changeDensity}
        onPreviewLinesChange={change.changePreviewLines}
        onLanguageChange={change.changeLanguage}
        models={models}
        providers={providers}
        defaultModelId={defaultModelId}
        onEditModel={dialogs.handleEditModel}
        onDeleteModel={dialogs.handleDeleteModel}
        onSetDefault={dialogs.handleSetDefault}
        onDuplicateModel={dialogs.handleDuplicateModel}
        onRoleChange={dialogs.handleRoleChange}
        onAddProvider={dialogs.handleAddProvider}
        onEditProvider={dialogs.handleEditProvider}
        onDeleteProvider={dialogs.handleDeleteProvider}
        onAddModelsFromProvider={() => dialogs.setModelFetchDialogOpen(true)}
        onStartOnboarding={() => setIsOnboarding(true)}
      />
    ),
  };

  // A function that is called, not a component that is rendered. As a component it would be a new
  // type on each render, and React would mount the navigation, the views and the dialogs again,
  // losing their state.
  const workspace = () => (
    <div className="flex h-full">
      <DesktopNavigation
        activeTab={activeTab}
        isExpanded={isRailExpanded}
        labels={text}
        onTabChange={setActiveTab}
        onExpandedChange={setIsRailExpanded}
        onCloudSignIn={handleCloudSignIn}
        onCloudSignOut={handleCloudSignOut}
        {...account}
      />
      <div className={getDesktopContentFrameClassName()}>
        {shownTab !== 'chat' && <AppHeader title={text[shownTab]} activeTab={shownTab} />}
        <main className="min-h-0 flex-1">
          {/* A view that shows notes or conversations starts anew with another vault. */}
          <Suspense fallback={<ChatSkeleton />}>
            <Screens shown={shownTab} kept={FORM_TABS}>
              {(tab) => <Fragment key={tab === 'settings' ? 0 : openedVaults}>{views[tab]()}</Fragment>}
            </Screens>
          </Suspense>
        </main>
      </div>
      <ModelEditDialog
        open={dialogs.editDialogOpen}
        model={dialogs.editingModel}
        onSave={dialogs.handleSaveModel}
        onClose={() => dialogs.setEditDialogOpen(false)}
      />
      <ProviderEditDialog
        open={dialogs.providerDialogOpen}
        provider={dialogs.editingProvider}
        onSave={dialogs.handleSaveProvider}
        onClose={() => {
          // Unlike the model dialog, closing also drops the edited provider, so that it is no
          // longer passed to the closed dialog.
          dialogs.setProviderDialogOpen(false);
          dialogs.setEditingProvider(null);
        }}
      />
      <ModelFetchDialog
        open={dialogs.modelFetchDialogOpen}
        providers={providers}
        onAdd={dialogs.handleAddModelsFromProvider}
        onClose={() => dialogs.setModelFetchDialogOpen(false)}
      />
      <QuickCapture open={isCapturing} onClose={() => setIsCapturing(false)} inboxPath={settings.inboxPath} />
      <GlobalSearchModal
        open={isSearching}
        onClose={() => setIsSearching(false)}
        onSelectConversation={openConversation}
      />
      <VaultActivityNotifier view={shownTab} />
      <WaitingNotice view={shownTab} onShow={() => setActiveTab('chat')} />
    </div>
  );

  // The order matters. Before loading has ended, an empty vault path does not yet mean that there
  // is no vault, and checking it first would flash the selector. The wizard comes last, because it
  // is told that a vault exists.
  const screen = () => {
    if (!isLoaded) return <LoadingScreen />;
    if (!settings.vaultPath) return <VaultSelector onSelect={chooseVault} />;
    if (!isOnboarding) return workspace();
    return (
      <OnboardingWizard
        hasVault
        defaultModelName={defaultModel?.name}
        onLanguageChange={change.changeLanguage}
        onVaultSelect={chooseVault}
        onComplete={(result) => void finishOnboarding(result).catch(reportUnsaved)}
      />
    );
  };

  // The folder dialog and the toasts stand outside screen(), so they work on each screen. The
  // report about a vault that cannot be opened may come while the loading screen is still shown.
  return (
    <>
      {screen()}
      <FolderDialog />
      <Toaster />
    </>
  );
}
