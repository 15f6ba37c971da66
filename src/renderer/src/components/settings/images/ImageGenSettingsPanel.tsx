/*
 * Draws the settings section for image generation. The hook supplies the cards and the operations
 * on them; the panel itself keeps only the id of the card being edited, and hands the operations
 * that it does not use to the cards as one `actions` object.
 */
import { Image } from 'lucide-react';
import { useState } from 'react';

import { useText } from '../../../lib/language';
import { LoadFailure } from '../../ui/LoadFailure';
import { Section } from '../../ui/Section';
import { EmptyBox } from '../EmptyBox';
import { SavedNotice } from '../SavedNotice';
import { SETTINGS_TEXT } from '../settings-text';
import { AddImageProvider } from './AddImageProvider';
import { ImageProviderCard } from './ImageProviderCard';
import { useImageProviders } from './useImageProviders';

export function ImageGenSettingsPanel() {
  const text = useText(SETTINGS_TEXT);
  const { cards, globalProviders, isLoaded, hasFailed, reload, isSaved, add, ...actions } =
    useImageProviders();
  const [editedId, setEditedId] = useState('');

  return (
    <Section title={text.imageTitle} icon={<Image />} description={text.imageDesc}>
      {hasFailed && <LoadFailure onRetry={() => void reload()} />}
      {isLoaded && !cards.some(({ isReady }) => isReady) && <EmptyBox>{text.imageNotConfigured}</EmptyBox>}
      {cards.map((card) => (
        <ImageProviderCard
          key={card.provider.id}
          {...card}
          isEditing={card.provider.id === editedId}
          onEditingChange={(isEditing) => {
            const { id } = card.provider;
            // Closing clears the id only if it is still this card's: with 'b' open, a close
            // reported by 'a' leaves 'b' open. The empty string means that no card is being
            // edited.
            setEditedId((shown) => (isEditing ? id : shown === id ? '' : shown));
          }}
          globalProviders={globalProviders}
          actions={actions}
        />
      ))}
      {isLoaded && <AddImageProvider onAdd={add} />}
      {isSaved && <SavedNotice>{text.imageSaved}</SavedNotice>}
    </Section>
  );
}
