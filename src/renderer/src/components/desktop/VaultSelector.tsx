/*
 * Shows a first screen whose button opens a folder chooser through `window.api.selectFolder` and
 * passes the chosen path to `onSelect`. The path is not kept here; what follows from it is up to
 * the caller. The corner button for the language appears only when the caller supplies a handler,
 * and the texts follow `useLanguage`, not a state of this component.
 */
import { FolderOpen, Globe } from 'lucide-react';
import { useState } from 'react';

import type { Language } from '../../../../shared/types/settings';
import { useLanguage } from '../../lib/language';
import { createLogger } from '../../lib/logger';
import { FirstRunScreen } from '../onboarding/FirstRunScreen';
import { Button } from '../ui/Button';

/**
 * `langToggle` names the language the button leads to, not the current one: the English table
 * holds the Chinese name and the Chinese table "EN".
 */
const en = {
  title: 'Marigrove AI',
  description: 'Select your Obsidian vault folder to get started.',
  selectVaultFolder: 'Select Vault Folder',
  opening: 'Opening...',
  helpText:
    'Choose the root folder of your Obsidian vault. Marigrove reads all notes in it, and changes them only when you ask.',
  langToggle: '中文',
};

const zh: typeof en = {
  title: 'Marigrove AI',
  description: '请选择你的 Obsidian 知识库文件夹以开始。',
  selectVaultFolder: '选择知识库文件夹',
  opening: '正在打开...',
  helpText: '选择你的 Obsidian 知识库的根文件夹。Marigrove 会读取其中的全部笔记，仅在你要求时修改。',
  langToggle: 'EN',
};

const TEXT = { en, zh };
const logger = createLogger('VaultSelector');

interface VaultSelectorProps {
  onSelect: (path: string) => void;
  /** Offers a switch to the other language. */
  onLanguageChange?: (language: Language) => void;
}

/** Asks for the vault folder; fills the window while none is chosen. */
export function VaultSelector({ onSelect, onLanguageChange }: VaultSelectorProps) {
  const language = useLanguage();
  const text = TEXT[language];
  const [isOpening, setIsOpening] = useState(false);

  const select = async () => {
    // Disables the button while the chooser is open, so that a second click cannot open another
    // one.
    setIsOpening(true);
    try {
      const path = await window.api.selectFolder();
      // An empty answer means that no folder was chosen; the screen then simply stays as it is.
      if (path) onSelect(path);
    } catch (error) {
      logger.error('Failed to select folder:', error);
    } finally {
      // Runs after a choice, after none and after a failure alike, so the button can be used again
      // in each case.
      setIsOpening(false);
    }
  };

  // The handler receives the language to switch to: "zh" when English is shown, "en" otherwise.
  return (
    <FirstRunScreen
      corner={
        onLanguageChange && (
          <Button variant="ghost" size="sm" onClick={() => onLanguageChange(language === 'en' ? 'zh' : 'en')}>
            <Globe />
            {text.langToggle}
          </Button>
        )
      }
    >
      <div className="flex flex-col items-center text-center">
        <img src="/icon.svg" alt="" className="size-20" />
        <h1 className="mt-6 text-3xl font-semibold tracking-tight">{text.title}</h1>
        <p className="mt-2 text-lg text-balance text-muted-foreground">{text.description}</p>
        {/* No spinner: it would be drawn for nothing behind the dialog that has opened. */}
        <Button
          size="lg"
          className="mt-8 h-12 px-7 text-base"
          disabled={isOpening}
          onClick={() => void select()}
        >
          <FolderOpen className="size-5" />
          {isOpening ? text.opening : text.selectVaultFolder}
        </Button>
        <p className="mt-6 max-w-sm text-sm text-balance text-faint">{text.helpText}</p>
      </div>
    </FirstRunScreen>
  );
}
