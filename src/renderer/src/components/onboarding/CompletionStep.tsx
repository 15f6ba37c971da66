/*
 * Shows the end of the onboarding: a heading that tells how the model setup went, a hint about
 * further providers, and buttons to start or to go on configuring. The state of the connection
 * test comes from the parent, and title and subtitle are derived from it on each render, so a late
 * result changes the heading in place. A default model from before brings in the second set of
 * messages, in which a skipped step is no obstacle.
 */
import { Rocket, Settings, Sparkles } from 'lucide-react';

import { useLanguage } from '../../lib/language';
import { Button } from '../ui/Button';
import { StepHeading } from './StepHeading';

const en = {
  title: "You're All Set!",
  almostTitle: 'Almost There',
  model: {
    ready: 'Your AI model is configured and ready to go.',
    testing: 'Testing...',
    failed:
      'The connection test of your model has failed. Correct it in Settings → Providers before your first question.',
    missing: 'No model is set up yet. Add one in Settings → Providers before your first question.',
  },
  again: {
    ready: 'The new model is ready.',
    testing: 'Testing...',
    failed: 'The connection test of the new model has failed. Correct it in Settings → Providers.',
    missing: 'Your models stay as they are.',
  },
  keptDefault: (name: string) =>
    `Your default model is still ${name}. You can choose another one in Settings → Models.`,
  toolsHint:
    'Web search, images and speech need providers of their own: Settings → Search, Images and Voice.',
  startBtn: 'Start Using Marigrove AI',
  configureBtn: 'Continue Configuring',
};

/**
 * Typed by the English texts, so a new model state needs its message here as well.
 */
const zh: typeof en = {
  title: '配置完成！',
  almostTitle: '还差一步',
  model: {
    ready: 'AI 模型已配置就绪。',
    testing: '测试中...',
    failed: '模型的连接测试未通过。提问之前，请先在「设置 → 供应商」中更正。',
    missing: '尚未设置模型。提问之前，请先在「设置 → 供应商」中添加。',
  },
  again: {
    ready: '新模型已配置就绪。',
    testing: '测试中...',
    failed: '新模型的连接测试未通过，请在「设置 → 供应商」中更正。',
    missing: '现有模型保持不变。',
  },
  keptDefault: (name) => `默认模型仍是 ${name}，可在「设置 → 模型」中更换。`,
  toolsHint: '联网搜索、图片生成和语音需要单独配置供应商：「设置」中的「搜索」「图片」「语音」。',
  startBtn: '开始使用',
  configureBtn: '继续配置',
};

const TEXT = { en, zh };

/** Missing when the person skipped that step. */
export type ModelState = keyof typeof en.model;

interface CompletionStepProps {
  model: ModelState;
  /** The default model that was there before, and stays. */
  keptDefault?: string;
  onStart: () => void;
  onConfigure: () => void;
}

export function CompletionStep({ model, keptDefault, onStart, onConfigure }: CompletionStepProps) {
  const language = useLanguage();
  const text = TEXT[language];
  // Without an earlier default, a ready model is required. With one, a skipped step is fine too,
  // but "testing" and "failed" still give the "almost" title, as they concern the new model.
  const canAsk = model === 'ready' || (keptDefault !== undefined && model === 'missing');
  // With a kept default there are two sentences: what became of the new model, and which model
  // stays the default. They are joined by a space in English and by nothing in Chinese, where the
  // full-width stop already leaves a gap.
  const result = keptDefault ? [text.again[model], text.keptDefault(keptDefault)] : [text.model[model]];
  return (
    <div className="mx-auto flex max-w-sm flex-col items-center">
      <span className="mb-6 grid size-16 place-items-center rounded-full bg-primary/10 text-primary">
        <Rocket className="size-7" />
      </span>
      {/* High enough for two lines: the buttons stay where they are when the result of the test comes. */}
      <div className="min-h-22" role="status">
        <StepHeading
          title={canAsk ? text.title : text.almostTitle}
          subtitle={result.join(language === 'zh' ? '' : ' ')}
        />
      </div>
      <p className="mt-6 flex gap-2.5 rounded-lg bg-muted px-4 py-3 text-sm text-muted-foreground">
        <Sparkles className="mt-0.5 text-primary" />
        {text.toolsHint}
      </p>
      <Button autoFocus size="lg" className="mt-6 w-full" onClick={onStart}>
        {text.startBtn}
      </Button>
      <Button variant="outline" size="lg" className="mt-2.5 w-full" onClick={onConfigure}>
        <Settings />
        {text.configureBtn}
      </Button>
    </div>
  );
}
