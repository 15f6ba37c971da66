import { Image } from 'lucide-react';
import { useState } from 'react';

import type { Language } from '../../../../../shared/types/settings';
import { LoadFailure } from '../../ui/LoadFailure';
import { Section } from '../../ui/Section';
import { EmptyBox } from '../EmptyBox';
import { SavedNotice } from '../SavedNotice';
import { SETTINGS_TEXT } from '../settings-text';
import { AddImageProvider } from './AddImageProvider';
import { ImageProviderCard } from './ImageProviderCard';
import { useImageProviders } from './useImageProviders';

export function ImageGenSettingsPanel({ language }: { language: Language }) {
  const text = SETTINGS_TEXT[language];
  const { cards, globalProviders, isLoaded, hasFailed, reload, isSaved, add, ...actions } =
    useImageProviders();
  const [editedId, setEditedId] = useState('');

  return (
    <Section title={text.imageTitle} icon={<Image />} description={text.imageDesc}>
      {hasFailed && <LoadFailure language={language} onRetry={() => void reload()} />}
      {isLoaded && !cards.some(({ isReady }) => isReady) && <EmptyBox>{text.imageNotConfigured}</EmptyBox>}
      {cards.map((card) => (
        <ImageProviderCard
          key={card.provider.id}
          {...card}
          isEditing={card.provider.id === editedId}
          onEditingChange={(isEditing) => setEditedId(isEditing ? card.provider.id : '')}
          globalProviders={globalProviders}
          actions={actions}
          language={language}
        />
      ))}
      {isLoaded && <AddImageProvider onAdd={add} language={language} />}
      {isSaved && <SavedNotice>{text.imageSaved}</SavedNotice>}
    </Section>
  );
}
