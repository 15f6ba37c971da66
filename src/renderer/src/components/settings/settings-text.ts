import { APPEARANCE_TEXT } from './texts/appearance';
import { CLOUD_ACCOUNT_TEXT } from './texts/cloud-account';
import { COMPANION_TEXT } from './texts/companion';
import { GENERAL_TEXT } from './texts/general';
import { IMAGES_TEXT } from './texts/images';
import { MODELS_TEXT } from './texts/models';
import { PROVIDERS_TEXT } from './texts/providers';
import { SCREEN_TEXT } from './texts/screen';
import { SKILL_SOURCES_TEXT } from './texts/skill-sources';
import { SPEECH_TEXT } from './texts/speech';

/** The texts of the settings by language; each group stands in a file of its own. */
export const SETTINGS_TEXT = {
  en: {
    ...SCREEN_TEXT.en,
    ...GENERAL_TEXT.en,
    ...APPEARANCE_TEXT.en,
    ...PROVIDERS_TEXT.en,
    ...MODELS_TEXT.en,
    ...SKILL_SOURCES_TEXT.en,
    ...SPEECH_TEXT.en,
    ...IMAGES_TEXT.en,
    ...COMPANION_TEXT.en,
    ...CLOUD_ACCOUNT_TEXT.en,
  },
  zh: {
    ...SCREEN_TEXT.zh,
    ...GENERAL_TEXT.zh,
    ...APPEARANCE_TEXT.zh,
    ...PROVIDERS_TEXT.zh,
    ...MODELS_TEXT.zh,
    ...SKILL_SOURCES_TEXT.zh,
    ...SPEECH_TEXT.zh,
    ...IMAGES_TEXT.zh,
    ...COMPANION_TEXT.zh,
    ...CLOUD_ACCOUNT_TEXT.zh,
  },
};
