import { CLOUD_ACCOUNT_TEXT } from './texts/cloud-account';
import { MODELS_TEXT } from './texts/models';
import { PROVIDERS_TEXT } from './texts/providers';
import { SCREEN_TEXT } from './texts/screen';

/** The texts of the settings by language; each group stands in a file of its own. */
export const SETTINGS_TEXT = {
  en: { ...SCREEN_TEXT.en, ...PROVIDERS_TEXT.en, ...MODELS_TEXT.en, ...CLOUD_ACCOUNT_TEXT.en },
  zh: { ...SCREEN_TEXT.zh, ...PROVIDERS_TEXT.zh, ...MODELS_TEXT.zh, ...CLOUD_ACCOUNT_TEXT.zh },
};
