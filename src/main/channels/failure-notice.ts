import { hideSecrets } from '../../platform/http';
import { describeFailure } from '../../shared/describe-failure';
import { redactText } from '../logging/redact';
import { getProviders } from '../settings/config-store';
import { inWindowLanguage } from '../settings/window-language';

/** The error message for a chat, in words and without the API keys that some endpoints quote in their errors. */
export function failureNotice(error: unknown): string {
  const problem = inWindowLanguage({ en: describeFailure(error, 'en'), zh: describeFailure(error, 'zh') });
  return `[频道对话出错] ${withoutSecrets(problem)}`;
}

export const withoutSecrets = (message: string): string =>
  redactText(
    hideSecrets(
      message,
      getProviders().map(({ apiKey }) => apiKey),
    ),
  );
