import { Globe, RefreshCw } from 'lucide-react';
import { useState } from 'react';

import type { Language } from '../../../../../shared/types/settings';
import { messageOf } from '../../../../../shared/values';
import { showMessage } from '../../ui/ask';
import { Button } from '../../ui/Button';
import { Section } from '../../ui/Section';
import { EmptyBox } from '../EmptyBox';
import { LoadFailure } from '../LoadFailure';
import { SavedNotice } from '../SavedNotice';
import { SEARCH_TEXT } from '../texts/search';
import { SearchProviderCard } from './SearchProviderCard';
import { useSearchProviders } from './useSearchProviders';

export function SearchSettingsPanel({ language }: { language: Language }) {
  const text = SEARCH_TEXT[language];
  const { cards, isLoaded, hasFailed, reload, isSaved, ...actions } = useSearchProviders();
  const [editedId, setEditedId] = useState('');
  const [isResetting, setIsResetting] = useState(false);

  const resetSkills = async () => {
    setIsResetting(true);
    const { success, message } = await window.api
      .searchResetPresetSkills()
      .catch((error) => ({ success: false, message: messageOf(error) }));
    setIsResetting(false);
    if (success) actions.forgetTests();
    await showMessage({
      title: text.reset,
      description: (success ? text.resetDone : text.resetFailed) + message,
    });
  };

  return (
    <Section title={text.title} icon={<Globe />} description={text.description}>
      <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2 text-sm text-muted-foreground">
        {text.resetHint}
        <Button variant="outline" size="sm" disabled={isResetting} onClick={() => void resetSkills()}>
          <RefreshCw className={isResetting ? 'animate-spin' : undefined} />
          {text.reset}
        </Button>
      </div>
      {hasFailed && <LoadFailure language={language} onRetry={() => void reload()} />}
      {isLoaded && !cards.some(({ apiKey }) => apiKey) && <EmptyBox>{text.noProvider}</EmptyBox>}
      {cards.map(({ provider, ...card }) => (
        <SearchProviderCard
          key={provider.id}
          provider={provider}
          {...card}
          isEditing={provider.id === editedId}
          onEditingChange={(isEditing) => setEditedId(isEditing ? provider.id : '')}
          onKeyChange={(apiKey) => actions.typeKey(provider.id, apiKey)}
          onSave={() => void actions.save(provider)}
          onSetDefault={() => actions.setDefault(provider.id)}
          onTest={() => actions.test(provider)}
          onDelete={() => void actions.remove(provider)}
          language={language}
        />
      ))}
      {isSaved && <SavedNotice>{text.saved}</SavedNotice>}
    </Section>
  );
}
