import { create } from 'zustand';

import type {
  BashConfirmRequest,
  HilRequest,
  ProjectConfirmRequest,
} from '../../../../../../shared/types/chat';

interface PendingConfirmations {
  commands: Pending<BashConfirmRequest>[];
  /** When the person has answered, by call id, in epoch milliseconds: an allowed command runs from then on. */
  answeredAt: ReadonlyMap<string, number>;
  projects: Pending<ProjectConfirmRequest>[];
  questions: Pending<HilRequest>[];
}

type Pending<Request> = Request & {
  key: string;
  /** Epoch milliseconds. */
  askedAt: number;
};

/**
 * Store of the pending confirmations and questions. Global, so that they survive when the chat unmounts and can still be
 * answered.
 */
export const usePendingConfirmations = create<PendingConfirmations>(() => ({
  commands: [],
  answeredAt: new Map(),
  projects: [],
  questions: [],
}));

/** Whether an agent waits for an answer. */
export const useIsAsking = (): boolean =>
  usePendingConfirmations(({ commands, questions }) => commands.length + questions.length > 0);

/** Whether one of these tool calls may not run before the person has allowed it. */
export const useAwaitsConsent = (...callIds: (string | undefined)[]): boolean =>
  usePendingConfirmations(({ commands }) => commands.some(({ callId }) => callIds.includes(callId)));

/** Subscribes to what agents ask; returns the unsubscribe function. */
export function followConfirmations(): () => void {
  const { api } = window;
  const subscriptions = [
    api.onAIBashConfirmRequest((request) =>
      usePendingConfirmations.setState(({ commands }) => ({ commands: add(commands, request) })),
    ),
    api.onAIProjectConfirmRequest((request) =>
      usePendingConfirmations.setState(({ projects }) => ({
        projects: add(
          projects.filter(
            ({ conversationId }) => !conversationId || conversationId !== request.conversationId,
          ),
          request,
        ),
      })),
    ),
    api.onAIHilRequest((request) =>
      usePendingConfirmations.setState(({ questions }) => ({ questions: add(questions, request) })),
    ),
    // The call was answered or aborted, or has timed out: an answer would reach nobody.
    api.onAIStreamToolResult(({ callId }) => {
      dismissCommand((command) => command.callId === callId);
      dismissQuestion(callId);
    }),
  ];
  return () => subscriptions.forEach((unsubscribe) => unsubscribe());
}

/** Replaces an older request with the same call id. */
const add = <Request extends { callId: string; askedAt?: number }>(
  others: Pending<Request>[],
  request: Request,
): Pending<Request>[] => [
  ...others.filter(({ callId }) => callId !== request.callId),
  { ...request, key: crypto.randomUUID(), askedAt: request.askedAt ?? Date.now() },
];

export function dismissCommand(isMeant: (command: Pending<BashConfirmRequest>) => boolean): void {
  const { commands, answeredAt } = usePendingConfirmations.getState();
  const answered = commands.filter(isMeant);
  if (answered.length === 0) return;
  usePendingConfirmations.setState({
    commands: commands.filter((command) => !isMeant(command)),
    answeredAt: new Map([...answeredAt, ...answered.map(({ callId }) => [callId, Date.now()] as const)]),
  });
}

function dismissQuestion(callId: string): void {
  const { questions } = usePendingConfirmations.getState();
  if (questions.some((question) => question.callId === callId)) {
    usePendingConfirmations.setState({ questions: questions.filter((one) => one.callId !== callId) });
  }
}

export const dismissProject = (key: string): void =>
  usePendingConfirmations.setState(({ projects }) => ({
    projects: projects.filter((project) => project.key !== key),
  }));
