import { hideSecrets } from '../../platform/http';
import { sayAIError } from '../../shared/say-ai-error';
import type { Language } from '../../shared/types/settings';
import { redactText } from '../logging/redact';
import { classifyFailure } from '../model/error-classification';
import { getProviders } from '../settings/config-store';
import { inWindowLanguage } from '../settings/window-language';

/** The error message for a chat, in words and without the API keys that some endpoints quote in their errors. */
export function failureNotice(error: unknown): string {
  const { message: text, raw, hint } = classifyFailure(error);
  const say = (language: Language) => sayAIError({ text, raw, hint }, language).reason;
  return withoutSecrets(inWindowLanguage({ en: `[Error] ${say('en')}`, zh: `[频道对话出错] ${say('zh')}` }));
}

export const withoutSecrets = (message: string): string =>
  redactText(
    hideSecrets(
      message,
      getProviders().map(({ apiKey }) => apiKey),
    ),
  );
