/*
 * Lists the search providers as cards and offers to reset the preset skills. Provider data, tests
 * and saving come from useSearchProviders, whose remaining functions are handed to each card as
 * its actions. The panel itself keeps only which card is being edited and whether a reset is
 * running. A reset reports its result in a message, worded by describeReset.
 */
import { Globe, RefreshCw } from 'lucide-react';
import { useState } from 'react';

import { describeFailure } from '../../../../../shared/describe-failure';
import type { PresetSkillReset } from '../../../../../shared/types/search';
import type { Language } from '../../../../../shared/types/settings';
import { messageOf } from '../../../../../shared/values';
import { useText } from '../../../lib/language';
import { showMessage } from '../../ui/ask';
import { Button } from '../../ui/Button';
import { LoadFailure } from '../../ui/LoadFailure';
import { Section } from '../../ui/Section';
import { EmptyBox } from '../EmptyBox';
import { SavedNotice } from '../SavedNotice';
import { SEARCH_TEXT } from '../texts/search';
import { SearchProviderCard } from './SearchProviderCard';
import { useSearchProviders } from './useSearchProviders';

export function SearchSettingsPanel() {
  const text = useText(SEARCH_TEXT);
  const { list, cards, hasFailed, reload, isSaved, ...actions } = useSearchProviders();
  // One id for the whole panel, so opening a card takes the editing mark from the one before; an
  // empty string means none.
  const [editedId, setEditedId] = useState('');
  const [isResetting, setIsResetting] = useState(false);

  const resetSkills = async () => {
    setIsResetting(true);
    // A rejected call becomes a failed answer, so the button is released and the failure is shown
    // in the same message as a refusal.
    const answer = await window.api
      .searchResetPresetSkills()
      .catch((error: unknown) => ({ success: false, message: messageOf(error) }));
    setIsResetting(false);
    // Only a successful reset clears the test results.
    if (answer.success) actions.forgetTests();
    await showMessage((language) => ({
      title: SEARCH_TEXT[language].reset,
      description: describeReset(answer, language),
    }));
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
      {hasFailed && <LoadFailure onRetry={() => void reload()} />}
      {list && !cards.some(({ provider }) => provider.apiKey) && <EmptyBox>{text.noProvider}</EmptyBox>}
      {cards.map((card) => (
        <SearchProviderCard
          key={card.provider.id}
          {...card}
          isEditing={card.provider.id === editedId}
          onEditingChange={(isEditing) => {
            const { id } = card.provider;
            // A card may clear the id only if it is its own. If exa stays open through an unsaved
            // key while brave is being edited, closing exa leaves brave open.
            setEditedId((shown) => (isEditing ? id : shown === id ? '' : shown));
          }}
          actions={actions}
        />
      ))}
      {isSaved && <SavedNotice>{text.saved}</SavedNotice>}
    </Section>
  );
}

/**
 * The lists default to empty, so an answer without them is counted as 0 installed and 0 errors.
 */
function describeReset(
  { success, message, installed = [], errors = [] }: PresetSkillReset,
  language: Language,
): string {
  const text = SEARCH_TEXT[language];
  // On failure the counts are left out and only the reason follows the heading. A success can
  // still carry errors: 3 installed and 1 error pass 3 and 1 to resetCount.
  if (!success) return text.resetFailed + describeFailure(message, language);
  return `${text.resetDone}${text.resetCount(installed.length, errors.length)}\n${text.resetKept}`;
}
