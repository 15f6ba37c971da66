/*
 * Holds the English and Chinese wording of the schedule panel. JobCard looks up some entries by a
 * computed status or result, such as "missed" or "failed", so those keys must match the values
 * spelled there.
 */
import { plural } from '../../../lib/plural';

const en = {
  title: 'Scheduled Tasks',
  desc: 'Automate periodic AI tasks. They run while Marigrove runs, also with its window closed.',
  globalToggle: 'Enable scheduling',
  addTask: 'Add Task',
  noTasks: 'No scheduled tasks. Click "Add Task" to create one.',
  lastRun: 'Last run',
  nextRun: 'Next run',
  never: 'Never',
  success: 'Success',
  failed: 'Failed',
  // Gives "1 run" but "0 runs".
  runs: (count: number) => plural(count, 'run'),
  active: 'Active',
  paused: 'Paused',
  done: 'Completed',
  missed: 'Missed',
  off: 'Switched off',
  pause: 'Pause',
  resume: 'Resume',
  edit: 'Edit',
  delete: 'Delete',
  errorCreate: 'Failed to create task',
  errorUpdate: 'Failed to update task',
};

/**
 * Takes its shape from the English object, so the compiler reports a key that is added on one side
 * only.
 */
const zh: typeof en = {
  title: '定时任务',
  desc: '自动化周期性 AI 任务。Marigrove 运行期间（包括关闭窗口后）自动执行。',
  globalToggle: '启用定时任务',
  addTask: '添加任务',
  noTasks: '暂无定时任务。点击"添加任务"创建一个。',
  lastRun: '上次执行',
  nextRun: '下次执行',
  never: '从未',
  success: '成功',
  failed: '失败',
  // Chinese needs no plural form, so the number is simply inserted.
  runs: (count) => `${count} 次`,
  active: '已启用',
  paused: '已暂停',
  done: '已完成',
  missed: '已错过',
  off: '已停用',
  pause: '暂停',
  resume: '恢复',
  edit: '编辑',
  delete: '删除',
  errorCreate: '创建任务失败',
  errorUpdate: '更新任务失败',
};

/** The texts of the schedule panel and its cards. */
export const SCHEDULE_PANEL_TEXT = { en, zh };
