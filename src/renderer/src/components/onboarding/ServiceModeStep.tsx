/*
 * Lets the person choose how to reach AI models. Two cards are shown, but only the one for an own
 * key can be clicked; the other is disabled and carries a badge. The choice is passed on through
 * the single callback, and nothing is kept here.
 */
import { Cloud, KeyRound } from 'lucide-react';
import type { ReactNode } from 'react';

import { useText } from '../../lib/language';
import { Badge } from '../ui/Badge';
import { ChoiceCard } from './ChoiceCard';
import { StepHeading } from './StepHeading';

const en = {
  title: 'Choose Your AI Service',
  subtitle: 'How would you like to connect to AI models?',
  byok: 'Bring Your Own Key',
  byokDesc:
    'Use your own API keys from OpenRouter, OpenAI, or other providers. Full control over costs and models.',
  marigrove: 'Marigrove AI Service',
  marigroveDesc: 'Ready to use out of the box. Pay-as-you-go with no API key setup needed.',
  comingSoon: 'Coming Soon',
};

/**
 * Typed after the English texts, so leaving out `comingSoon`, for example, would not compile.
 */
const zh: typeof en = {
  title: '选择 AI 服务方式',
  subtitle: '你想如何连接 AI 模型？',
  byok: '自带密钥 (BYOK)',
  byokDesc: '使用你自己的 API Key，支持 OpenRouter、OpenAI 等供应商。完全控制成本和模型选择。',
  marigrove: 'Marigrove AI 服务',
  marigroveDesc: '即开即用，无需配置 API Key。按量计费。',
  comingSoon: '即将推出',
};

const TEXT = { en, zh };

interface ServiceModeStepProps {
  /** The person brings an API key of their own. */
  onSelectBYOK: () => void;
}

/**
 * The usable card takes the focus on arrival, so the keyboard can go on at once.
 */
export function ServiceModeStep({ onSelectBYOK }: ServiceModeStepProps) {
  const text = useText(TEXT);
  return (
    <>
      <StepHeading title={text.title} subtitle={text.subtitle} />
      <div className="mt-8 grid gap-3 sm:grid-cols-2">
        <ChoiceCard autoFocus onClick={onSelectBYOK}>
          <Service icon={<KeyRound />} name={text.byok} description={text.byokDesc} />
        </ChoiceCard>
        <ChoiceCard disabled>
          <Badge tone="primary" className="absolute top-3 right-3">
            {text.comingSoon}
          </Badge>
          <Service icon={<Cloud />} name={text.marigrove} description={text.marigroveDesc} />
        </ChoiceCard>
      </div>
    </>
  );
}

/**
 * The content of a card, made of spans because it sits in a button, where block elements are not
 * allowed. It sizes the icon itself, so callers pass a bare one.
 */
function Service({ icon, name, description }: { icon: ReactNode; name: string; description: string }) {
  return (
    <>
      <span className="grid size-10 place-items-center rounded-lg bg-primary/10 text-primary [&>svg]:size-5">
        {icon}
      </span>
      <span className="mt-4 text-base font-semibold">{name}</span>
      <span className="mt-1 text-sm text-muted-foreground">{description}</span>
    </>
  );
}
