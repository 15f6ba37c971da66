/*
 * Sets, changes and reads the goal of a session and reports updates by event. Goals are addressed
 * by sessionId, whereas the goal settings take no session.
 */
import { event, request } from '../channel';
import type { Goal, GoalAction, GoalBudget, GoalUpdatedPayload } from '../types/goals';
import type { GoalSettings } from '../types/settings';

/**
 * Each goal request may answer null, so check before using it. Setting the settings answers with
 * settings, which a caller can show instead of its own copy.
 */
export const GOAL_CHANNELS = {
  GOAL_SET: request<[sessionId: string, description: string, budget?: GoalBudget], Goal | null>('goal:set'),
  GOAL_UPDATE: request<[sessionId: string, action: GoalAction], Goal | null>('goal:update'),
  GOAL_GET: request<[sessionId: string], Goal | null>('goal:get'),
  GOAL_GET_SETTINGS: request<[], GoalSettings>('goal:get-settings'),
  GOAL_SET_SETTINGS: request<[settings: GoalSettings], GoalSettings>('goal:set-settings'),

  GOAL_UPDATED: event<GoalUpdatedPayload>('goal:updated'),
};
