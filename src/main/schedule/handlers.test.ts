/*
 * Checks that renaming a skill reaches the stored jobs, through the listener that registering the
 * schedule handlers adds.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { getScheduleStore } from '../settings/config-store';
import { createSkill, updateSkill } from '../skills/skill-service';
import { registerScheduleHandlers } from './handlers';
import { scheduleService } from './schedule-service';

test('a job keeps its skill when that is renamed', async () => {
  registerScheduleHandlers();
  const vault = mkdtempSync(join(tmpdir(), 'vault-'));
  createSkill(vault, { name: 'Weekly', content: 'Look back.' });
  const schedule = { kind: 'every', everyMs: 60_000 } as const;
  // The first skill is not the renamed one, which shows that the other entries and their order
  // stay.
  scheduleService.createJob({ name: 'Job', prompt: 'Work', schedule, skillIds: ['Other', 'Weekly'] });
  await updateSkill(vault, 'Weekly', { name: 'Friday' });
  expect(getScheduleStore().jobs).toMatchObject([{ skillIds: ['Other', 'Friday'] }]);
});
