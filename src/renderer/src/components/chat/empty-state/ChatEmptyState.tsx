import type { ReactNode } from 'react';

import type { ChatStatus } from '../../../../../shared/types/chat';
import { useText } from '../../../lib/language';
import { MascotBook } from './MascotBook';
import { ScenarioBar } from './ScenarioBar';
import type { Scenario } from './scenarios';

const DESCRIPTION = {
  en: 'Your personal AI companion for everything you know',
  zh: '陪你积累、思考和创作的个人 AI 知识助手',
};

interface ChatEmptyStateProps {
  status: ChatStatus;
  scenarios: Scenario[];
  composerBlock: ReactNode;
  onSelectScenario: (scenario: Scenario) => void;
}

/** The chat before its first message. The entrance animation selects its parts by the classes "empty-state-…". */
export function ChatEmptyState({ status, scenarios, composerBlock, onSelectScenario }: ChatEmptyStateProps) {
  const description = useText(DESCRIPTION);
  return (
    <div className="empty-chat">
      {/* In a short window the composer would lie below the edge. */}
      <header className="short:hidden">
        <div className="empty-state-mascot">
          <MascotBook className="size-16 md:size-20" />
        </div>
        <div>
          <h1 className="empty-state-title">Marigrove AI</h1>
          <p className="empty-state-desc">{description}</p>
        </div>
      </header>
      {status === 'ready' && <ScenarioBar scenarios={scenarios} onSelect={onSelectScenario} />}
      {composerBlock}
    </div>
  );
}
