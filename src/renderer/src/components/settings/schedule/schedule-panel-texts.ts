import { plural } from '../../../lib/plural';

const en = {
  title: 'Scheduled Tasks',
  desc: 'Automate periodic AI tasks. Tasks run while the app is open.',
  globalToggle: 'Enable scheduling',
  addTask: 'Add Task',
  noTasks: 'No scheduled tasks. Click "Add Task" to create one.',
  lastRun: 'Last run',
  nextRun: 'Next run',
  never: 'Never',
  success: 'Success',
  failed: 'Failed',
  runs: (count: number) => plural(count, 'run'),
  active: 'Active',
  paused: 'Paused',
  done: 'Completed',
  missed: 'Missed',
  pause: 'Pause',
  resume: 'Resume',
  edit: 'Edit',
  delete: 'Delete',
  errorCreate: 'Failed to create task',
  errorUpdate: 'Failed to update task',
};

const zh: typeof en = {
  title: '定时任务',
  desc: '自动化周期性 AI 任务。应用运行期间自动执行。',
  globalToggle: '启用定时任务',
  addTask: '添加任务',
  noTasks: '暂无定时任务。点击"添加任务"创建一个。',
  lastRun: '上次执行',
  nextRun: '下次执行',
  never: '从未',
  success: '成功',
  failed: '失败',
  runs: (count) => `${count} 次`,
  active: '运行中',
  paused: '已暂停',
  done: '已完成',
  missed: '已错过',
  pause: '暂停',
  resume: '恢复',
  edit: '编辑',
  delete: '删除',
  errorCreate: '创建任务失败',
  errorUpdate: '更新任务失败',
};

/** The texts of the schedule panel and its cards. */
export const SCHEDULE_PANEL_TEXT = { en, zh };
