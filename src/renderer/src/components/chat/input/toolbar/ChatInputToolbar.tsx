/*
 * Lays out the controls below the text of the composer and passes their events to the parent. The
 * toolbar holds no state: the chosen model, YOLO mode and the progress flags come in as props, and
 * a click only calls back. The props for the model list are collected in models and passed on
 * whole, while the chosen model is also looked up here, because the token ring needs its context
 * window.
 */
import { Zap } from 'lucide-react';

import type { SkillListItem } from '../../../../../../shared/types/skills';
import { classNames } from '../../../../lib/class-names';
import { useText } from '../../../../lib/language';
import { Button } from '../../../ui/Button';
import { ModelSelector, type ModelSelectorProps } from './ModelSelector';
import { SkillSelector } from './SkillSelector';
import { TokenRingIndicator } from './TokenRingIndicator';
import { ToolSelector } from './ToolSelector';

/**
 * onSelect is left out because three selectors would compete for that name; here each has a
 * callback of its own.
 */
export interface ChatInputToolbarProps extends Omit<ModelSelectorProps, 'onSelect'> {
  onSelectModel: (id: string) => void;
  /** The agent's shell runs risky commands without asking; undefined while this is not known. */
  yoloMode: boolean | undefined;
  /**
   * Asks for the change only; the button looks different once the parent passes a new yoloMode.
   * While that is undefined the button is disabled, so nobody toggles an unknown state.
   */
  onToggleYolo: () => void;
  onSelectSkill: (skill: SkillListItem) => void;
  onSelectTool: (name: string, label: string) => void;
  isCompacting: boolean;
  /**
   * Goes to the skill list as well as to the ring, where it blocks compacting during an answer.
   */
  isGenerating: boolean;
  onCompact: () => void;
}

/** Limited, because YOLO mode may stay on for days: an endless animation would keep the processor awake. */
const PULSE = 'animate-pulse [animation-iteration-count:3]';

const TEXT = {
  en: {
    disableYolo: 'Disable YOLO MODE',
    enableYolo:
      'Enable YOLO MODE\nCommands run without asking in all conversations, tasks and chat apps until you switch it off, except those that name the settings with your API keys or delete your home folder. Most actions that a model only writes as text still ask, because they may come from a note or a web page.',
  },
  zh: {
    disableYolo: '关闭 YOLO 模式',
    enableYolo:
      '开启 YOLO 模式\n在关闭之前，所有对话、定时任务和聊天应用执行命令时都不再询问，涉及存放 API Key 的设置或删除主目录的命令除外。模型仅以文本写出的操作大多仍会询问，因为内容可能来自笔记或网页。',
  },
};

/** Toolbar of the composer: skills, tools, model, YOLO mode and context usage. */
export function ChatInputToolbar({
  yoloMode,
  onToggleYolo,
  onSelectSkill,
  onSelectTool,
  onSelectModel,
  isCompacting,
  isGenerating,
  onCompact,
  ...models
}: ChatInputToolbarProps) {
  const text = useText(TEXT);
  // Undefined when the id is empty or its model is gone; the ring then gets no contextWindow and
  // leaves the limit to the token store.
  const model = models.models.find(({ id }) => id === models.selectedModelId);
  return (
    <div className="composer-extra @container flex flex-wrap items-center gap-0.5 px-1.5 pb-1.5">
      <SkillSelector isGenerating={isGenerating} onSelect={onSelectSkill} />
      <ToolSelector onSelect={onSelectTool} />
      <div className="mx-1 h-4 w-px bg-border @max-sm:hidden" />
      <ModelSelector {...models} onSelect={onSelectModel} />
      <Button
        variant="ghost"
        size="sm"
        disabled={yoloMode === undefined}
        aria-pressed={yoloMode}
        data-tip={yoloMode ? text.disableYolo : text.enableYolo}
        className={classNames('px-2 text-xs', yoloMode && 'bg-warning/12 text-warning')}
        onClick={onToggleYolo}
      >
        <Zap className={classNames(yoloMode && `${PULSE} fill-current`)} /> YOLO
        {yoloMode && <span className={`${PULSE} size-1.5 rounded-full bg-current`} />}
      </Button>
      <div className="mr-2 ml-auto">
        <TokenRingIndicator
          contextWindow={model?.contextWindow}
          isCompacting={isCompacting}
          isGenerating={isGenerating}
          onCompact={onCompact}
        />
      </div>
    </div>
  );
}
