import { useEffect, useState } from 'react';

import type { BashConfirmRequest, ProjectConfirmRequest } from '../../../../../../shared/types/chat';
import type { Language } from '../../../../../../shared/types/settings';
import { BashConfirm } from './BashConfirm';
import { ProjectConfirmCard } from './ProjectConfirmCard';

/**
 * What the agent may do only with the person's consent: dangerous commands first, then changes of the project. Requests
 * do not say which conversation they come from, so they are shown in every one.
 */
export function PendingConfirmations({ language }: { language: Language }) {
  const [commands, setCommands] = useState<Pending<BashConfirmRequest>[]>([]);
  const [projects, setProjects] = useState<Pending<ProjectConfirmRequest>[]>([]);
  useEffect(() => {
    const subscriptions = [
      window.api.onAIBashConfirmRequest((request) => setCommands((others) => add(others, request))),
      window.api.onAIProjectConfirmRequest((request) => setProjects((others) => add(others, request))),
    ];
    return () => subscriptions.forEach((unsubscribe) => unsubscribe());
  }, []);

  const respondToCommand = async ({ key, callId }: Pending<BashConfirmRequest>, approved: boolean) => {
    await window.api.sendAIBashConfirmResponse(callId, approved);
    setCommands((others) => others.filter((other) => other.key !== key));
  };
  return (
    <>
      {commands.map(({ key, ...request }) => (
        <BashConfirm
          key={key}
          {...request}
          language={language}
          onRespond={(_, approved) => respondToCommand({ key, ...request }, approved)}
        />
      ))}
      {projects.map(({ key, ...request }) => (
        <ProjectConfirmCard
          key={key}
          {...request}
          language={language}
          onRespond={() => setProjects((others) => others.filter((other) => other.key !== key))}
        />
      ))}
    </>
  );
}

type Pending<Request> = Request & { key: string };

/**
 * Endpoints may use a call's id again in another conversation. Then nobody waits for the older card any more, and its
 * answer would go to the newer question.
 */
const add = <Request extends { callId: string }>(
  others: Pending<Request>[],
  request: Request,
): Pending<Request>[] => [
  ...others.filter(({ callId }) => callId !== request.callId),
  { ...request, key: crypto.randomUUID() },
];
