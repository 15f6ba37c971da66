/**
 * Holds the texts of the question cards in English and Chinese. `zh` takes its type from `en`, so
 * a key missing there fails to compile.
 */
const en = {
  answered: 'Answered',
  notAnswered: 'Not answered',
  answeredWith: (answer: string) => `Answered: ${answer}`,
  confirm: 'OK',
  cancel: 'Cancel',
  submit: 'Submit',
  other: 'Other',
  otherOptional: 'Other (optional)',
  typeHere: 'Type your answer...',
};

const zh: typeof en = {
  answered: '已回答',
  notAnswered: '未回答',
  answeredWith: (answer) => `已回答: ${answer}`,
  confirm: '确认',
  cancel: '取消',
  submit: '提交',
  other: '其他',
  otherOptional: '其他（可选）',
  typeHere: '请输入...',
};

export const QUESTION_TEXT = { en, zh };
