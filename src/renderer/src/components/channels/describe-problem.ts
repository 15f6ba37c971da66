import { describeFailure } from '../../../../shared/describe-failure';
import { FAILURES, isFailure } from '../../../../shared/failures';
import type { Language } from '../../../../shared/types/settings';
import { CHANNEL_TEXT } from './channel-texts';

/** What to do about the answers of platforms that only say that something was refused. */
const ADVICE: [problem: RegExp, Record<Language, string>][] = [
  [
    /^Unauthorized$|getMe returned not ok/,
    {
      en: 'Telegram does not accept this token. Copy it again from @BotFather.',
      zh: 'Telegram 不接受此令牌。请从 @BotFather 重新复制。',
    },
  ],
  [
    /^Conflict/,
    {
      en: 'Another program or computer receives the messages of this bot. Stop it there, or create another bot.',
      zh: '另一个程序或另一台电脑正在接收此机器人的消息。请在那边停止，或另建一个机器人。',
    },
  ],
  [
    /authentication failed$|^auth failed$|^invalid_auth$/,
    { en: 'Check the credentials and the network.', zh: '请检查凭据和网络。' },
  ],
];

/** Why a bot does not work, and what to do next. */
export function describeProblem(problem: string, language: Language): string {
  const advice = isFailure(problem, FAILURES.channelNotSetUp)
    ? CHANNEL_TEXT[language].saveFirst
    : ADVICE.find(([known]) => known.test(problem))?.[1][language];
  return [describeFailure(problem, language), advice].filter(Boolean).join('\n');
}
