import { create } from 'zustand';

import type { BashConfirmRequest, ProjectConfirmRequest } from '../../../../../../shared/types/chat';

interface PendingConfirmations {
  commands: Pending<BashConfirmRequest>[];
  projects: Pending<ProjectConfirmRequest>[];
}

type Pending<Request> = Request & {
  key: string;
  /** Epoch milliseconds. */
  askedAt: number;
};

/** Outlives the chat screen: whoever comes back from another view in time can still agree. */
export const usePendingConfirmations = create<PendingConfirmations>(() => ({ commands: [], projects: [] }));

/** Collects what agents ask until the answered function is called. */
export function followConfirmations(): () => void {
  const { api } = window;
  const subscriptions = [
    api.onAIBashConfirmRequest((request) =>
      usePendingConfirmations.setState(({ commands }) => ({ commands: add(commands, request) })),
    ),
    api.onAIProjectConfirmRequest((request) =>
      usePendingConfirmations.setState(({ projects }) => ({ projects: add(projects, request) })),
    ),
    // It was stopped, or has waited long enough: nobody listens to the answer any more.
    api.onAIStreamToolResult(({ callId }) => dismissCommand((command) => command.callId === callId)),
  ];
  return () => subscriptions.forEach((unsubscribe) => unsubscribe());
}

/** A call that asks again stands for its newest question alone. */
const add = <Request extends { callId: string }>(
  others: Pending<Request>[],
  request: Request,
): Pending<Request>[] => [
  ...others.filter(({ callId }) => callId !== request.callId),
  { ...request, key: crypto.randomUUID(), askedAt: Date.now() },
];

export function dismissCommand(isMeant: (command: Pending<BashConfirmRequest>) => boolean): void {
  const { commands } = usePendingConfirmations.getState();
  if (commands.some(isMeant)) {
    usePendingConfirmations.setState({ commands: commands.filter((command) => !isMeant(command)) });
  }
}

export const dismissProject = (key: string): void =>
  usePendingConfirmations.setState(({ projects }) => ({
    projects: projects.filter((project) => project.key !== key),
  }));
