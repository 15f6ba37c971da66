/**
 * Supplies the words of the goal mode panel: the switch, the two budgets and the judge, under the
 * same keys in both languages. The figures inside the strings are fixed text and are not computed
 * from any setting.
 */
const en = {
  title: 'Goal Mode',
  description:
    'Goal-oriented dialogue: set a goal, the AI auto-continues until achieved, judged independently, with dual budgets (turn + token).',
  enable: 'Enable Goal Mode',
  enableDesc: 'When off, chat stays in normal mode',
  turns: 'Default Turn Budget',
  turnsDesc: 'Max auto-continue turns per goal (0 = unlimited)',
  tokens: 'Default Token Budget',
  tokensDesc:
    'Safety net: total token cap per goal (0 = unlimited). A turn in which the agent uses many tools takes some 400,000: 5 million last for about 12.',
  unlimited: 'Unlimited',
  judge: 'Independent Judge',
  judgeDesc:
    'After each turn a model judges whether the goal is reached. Off: the goal pauses after each turn until you resume it.',
  judgeModel: 'Judge Model',
  judgeModelDesc: 'A cheap/fast model is recommended',
  sameModel: 'The model of the conversation',
  saved: 'Saved',
};

/**
 * The estimate in tokensDesc is written out in both languages and must stay in step: 5,000,000
 * tokens at some 400,000 a turn give 12.5, hence "about 12". Chinese counts in units of ten
 * thousand, so the same figures read 40 and 500 there.
 */
const zh: typeof en = {
  title: '目标模式',
  description:
    '目标导向对话：设定目标后 AI 自动续跑直到达成，独立判断器判定完成，双重预算（回合 + Token）兜底。',
  enable: '启用目标模式',
  enableDesc: '关闭后对话回到普通模式',
  turns: '默认回合预算',
  turnsDesc: '每个目标最多自动续跑的对话轮数（0 = 无限制）',
  tokens: '默认 Token 预算',
  tokensDesc: '安全网：目标累计 Token 上限（0 = 无限制）。工具调用较多的一轮约用 40 万，500 万大约够 12 轮。',
  unlimited: '无限制',
  judge: '独立判断器',
  judgeDesc: '每轮结束后由模型判定目标是否达成。关闭后，目标每轮结束都会暂停，需手动恢复。',
  judgeModel: '判断器模型',
  judgeModelDesc: '建议选便宜/快速的模型',
  sameModel: '当前对话的模型',
  saved: '已保存',
};

/**
 * Both budgets explain 0 as unlimited in their descriptions, and the word for it is a text of its
 * own, unlimited.
 */
export const GOAL_TEXT = { en, zh };
