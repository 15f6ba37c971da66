/** An outcome that a conversation pursues over many turns; a budget of 0 is unlimited. */
export interface Goal {
  id: string;
  description: string;
  status: 'idle' | 'active' | 'paused' | 'done' | 'failed';
  turnBudget: number;
  turnsUsed: number;
  tokenBudget: number;
  tokensUsed: number;
  createdAt: number;
  updatedAt: number;
  /** When the person last resumed it. */
  resumedAt?: number;
  consecutiveJudgeFailures: number;
  pausedReason?: 'user' | 'judge_failed' | 'token_budget' | 'turn_budget';
  doneSummary?: string;
}

export interface GoalBudget {
  turnBudget?: number;
  tokenBudget?: number;
}

export type GoalAction = 'pause' | 'resume' | 'abandon' | 'clear';

/** `sessionId` names the conversation that is meant; absent means the one on screen. */
export type GoalUpdatedPayload = Goal & { sessionId?: string };
