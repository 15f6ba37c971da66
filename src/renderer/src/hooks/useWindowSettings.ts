/*
 * Keeps the shared settings in one React state, into which `show` merges each new part.
 * `loadSettings` fills it from `window.api`, the required values first and the optional ones after
 * them. The functions that change a setting show the new value before they save it; a failed save
 * is reported, and the new value stays on screen. The language is not part of this state and goes
 * straight to the page.
 */
import { useCallback, useState } from 'react';
import { toast } from 'sonner';

import type { ColorTheme, Language, MessageDensity, Theme } from '../../../shared/types/settings';
import { setPageLanguage } from '../lib/language';
import { withdrawUndo } from '../lib/offer-undo';
import { reportUnsaved } from '../lib/report-unsaved';
import { loadDrafts } from '../services/drafts';

interface WindowSettings {
  /** Empty while no vault is chosen. */
  vaultPath: string;
  /** Every folder of the vault, relative to it. */
  vaultFolders: string[];
  /** Relative to the vault. */
  inboxPath: string;
  themeSetting: Theme;
  colorTheme: ColorTheme;
  messageDensity: MessageDensity;
  conversationPreviewLines: number;
}

/**
 * Shown until `loadSettings` has an answer, and kept for each setting whose stored value is
 * missing or empty.
 */
const INITIAL: WindowSettings = {
  vaultPath: '',
  vaultFolders: [],
  inboxPath: 'Inbox',
  themeSetting: 'system',
  colorTheme: 'reredorid',
  messageDensity: 'default',
  conversationPreviewLines: 0,
};

/** The settings that several views share. A change is an optimistic update: shown at once, then saved. */
export function useWindowSettings() {
  const [settings, setSettings] = useState(INITIAL);
  // Merges into the latest state, so answers that arrive in any order don't overwrite each other.
  // Its identity is stable, which keeps `loadFolders` and `loadSettings` stable, too.
  const show = useCallback(
    (part: Partial<WindowSettings>) => setSettings((shown) => ({ ...shown, ...part })),
    [],
  );

  const loadFolders = useCallback(async () => {
    // A failure gives an empty list instead of a rejection, so callers need not wait for this or
    // catch anything.
    const vaultFolders = await window.api.getAllFolders().catch(() => []);
    show({ vaultFolders });
  }, [show]);

  /** Returns the path of the vault. Rejects when that or the theme cannot be read; what was read until then stays. */
  const loadSettings = useCallback(async (): Promise<string> => {
    const { getColorTheme, getConfig, getTheme } = window.api;
    const [vaultPath, inboxPath] = await Promise.all([getConfig('vaultPath'), getConfig('inboxPath')]);
    if (isText(vaultPath)) {
      show({ vaultPath });
      void loadFolders(); // a large vault takes its time, and only the settings ask for these
    }
    if (isText(inboxPath)) show({ inboxPath });
    show({ themeSetting: (await getTheme()).theme });

    // Each of these catches its own failure: one unreadable value keeps what is shown and holds
    // back neither the others nor the returned path.
    const [colorTheme, messageDensity, previewLines] = await Promise.all([
      getColorTheme().catch(() => undefined),
      getConfig('messageDensity').catch(() => undefined),
      getConfig('conversationPreviewLines').catch(() => undefined),
    ]);
    if (colorTheme) show({ colorTheme });
    if (isText(messageDensity)) show({ messageDensity: messageDensity as MessageDensity });
    // Tests the type and not the truth of the value, because 0 is a valid number of lines.
    if (typeof previewLines === 'number') show({ conversationPreviewLines: previewLines });
    return isText(vaultPath) ? vaultPath : '';
  }, [show, loadFolders]);

  return {
    settings,
    loadSettings,

    chooseVault: async (vaultPath: string): Promise<void> => {
      withdrawUndo();
      show({ vaultPath });
      // The drafts are loaded only after this has settled. A failed save is reported and does not
      // stop the steps below.
      await window.api.setConfig('vaultPath', vaultPath).catch(reportUnsaved);
      await loadDrafts();
      void loadFolders();
    },
    // Changes only what is shown; `saveInboxPath` stores it.
    changeInboxPath: (inboxPath: string) => show({ inboxPath }),
    // Stores the path on screen, then reads it back, because the stored form can differ from the
    // typed one. The `notice` appears only when both requests succeed; a failure of either is
    // reported instead.
    saveInboxPath: async (notice: string): Promise<void> => {
      await window.api
        .setConfig('inboxPath', settings.inboxPath)
        .then(() => window.api.getConfig('inboxPath'))
        .then((inboxPath) => {
          if (isText(inboxPath)) show({ inboxPath }); // "/Inbox" was stored as "Inbox"
          toast.success(notice);
        }, reportUnsaved);
    },
    changeTheme: (themeSetting: Theme) => {
      show({ themeSetting });
      window.api.setTheme(themeSetting).catch(reportUnsaved);
    },
    changeColorTheme: (colorTheme: ColorTheme) => {
      show({ colorTheme });
      window.api.setColorTheme(colorTheme).catch(reportUnsaved);
    },
    changeDensity: (messageDensity: MessageDensity) => {
      show({ messageDensity });
      window.api.setConfig('messageDensity', messageDensity).catch(reportUnsaved);
    },
    changePreviewLines: (conversationPreviewLines: number) => {
      show({ conversationPreviewLines });
      window.api.setConfig('conversationPreviewLines', conversationPreviewLines).catch(reportUnsaved);
    },
    changeLanguage: (language: Language) => {
      // Takes effect before the save, like the other changes, but through the page and not through
      // `show`.
      setPageLanguage(language);
      window.api.setConfig('language', language).catch(reportUnsaved);
    },
  };
}

/**
 * An empty string counts as not set, so it never replaces a shown value while loading.
 */
const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';
