/*
 * Pairs the text of each failure with its wording in each language, and converts between rows and
 * messages in both directions. On the way out, textOf and errorOf fill the names in braces. On the
 * way back only the message is left: findFailure tries the rows in the order of the table and
 * regains the values from the first that fits, while isFailure asks about given rows. Both rely on
 * expressions that are built from the row texts and kept in one map. A text is therefore also a
 * format to be read back: once it is reworded, messages stored under the old wording are no longer
 * recognised.
 */
import { escapeForRegExp } from './escape-for-reg-exp';
import type { Language } from './types/settings';
import { messageOf } from './values';

/** A failure in words: as it is thrown, logged and stored, and as a window says it in each language. */
export interface Failure<Text extends string = string> extends Readonly<Record<Language, string>> {
  /**
   * The key by which a row is found again, while the words for each language are only shown. It is
   * kept as a literal type, so that the compiler can read the names in braces out of it. The words
   * may leave out a name, as `sessionGone` does with {id}, but should not use one that is absent
   * here: the values of a recognised message come from this text alone, and an unknown name is
   * filled with nothing.
   */
  readonly text: Text;
}

/** A language without words of its own says the text as it is. Names in braces are filled in. */
const row = <const Text extends string>(
  text: Text,
  words: Partial<Record<Language, string>> = {},
): Failure<Text> => ({ text, en: text, zh: text, ...words });

/** The failure of a tool, of which a card shows the reason alone: the card says which tool it was. */
const reasonOf = <const Start extends string>(start: Start): Failure<`${Start}: {reason}`> => ({
  text: `${start}: {reason}`,
  en: '{reason}',
  zh: '{reason}',
});

/**
 * Shared by three rows whose texts differ but which mean the same to a person. The English
 * sentence is also the text of `emptyAnswer`, so editing it changes how that failure is thrown and
 * recognised. For `emptyRun` and `emptyStream` an edit changes only what is shown, because they
 * have texts of their own.
 */
const EMPTY_ANSWER = {
  en: 'The model sent an empty answer. Send the message again, or choose another model.',
  zh: '模型返回了空的回答。请重新发送，或换一个模型。',
};

/**
 * The table of the failures that people read about, a row for each. Throw one by its row (`throw errorOf(FAILURES.noVault)`)
 * and recognise it by its row (`isFailure`), so that its words can be changed here alone. Of two rows that begin alike, the
 * longer one comes first.
 */
export const FAILURES = {
  // Models
  noModel: row('No model is set up. Add a provider and a model in the settings.', {
    zh: '尚未配置模型。请在设置中添加供应商和模型。',
  }),
  noKey: row('No API key is set for this model. Enter it in Settings → Providers.', {
    zh: '此模型尚未设置 API Key。请在「设置 → 供应商」中填写。',
  }),
  impossibleKey: row('The API key contains characters that no key can have', {
    zh: 'API Key 中有不允许的字符',
  }),
  impossibleHeader: row('The header "{name}" contains characters that no header can have', {
    zh: '请求头 "{name}" 中有不允许的字符',
  }),
  refusedAtTest: row('Auth failed (HTTP {status}): {reason}', { zh: '认证失败（HTTP {status}）：{reason}' }),
  noModelHere: row('There is no model at this address (HTTP {status})', {
    zh: '此地址没有模型（HTTP {status}）',
  }),
  requestFailed: row('Network request failed: {reason}', { en: '{reason}', zh: '{reason}' }),
  noModelList: row('There is no list of models at this address', { zh: '此地址没有模型列表' }),
  emptyAnswer: row(EMPTY_ANSWER.en, EMPTY_ANSWER),
  emptyRun: row('Renderer received empty AI stream', EMPTY_ANSWER),
  emptyStream: row(
    'Renderer received AI_STREAM_DONE without any text, reasoning, tool call, or AI_STREAM_ERROR event.',
    EMPTY_ANSWER,
  ),
  toolsTooLong: row('The tools alone fill most of what this model can read', {
    zh: '仅工具说明就占满了该模型的大部分上下文',
  }),
  tooLongForModel: row(
    'The conversation is too long for this model, also after a compaction. Begin a new conversation, or choose a model with a larger context window.',
    {
      zh: '对话过长，压缩后仍超出此模型的上下文窗口。请开始新对话，或选择上下文窗口更大的模型。',
    },
  ),
  messageTooLong: row(
    'This message alone (with what is attached) is longer than this model can read. Shorten it, save the text as a note and ask about that, or choose a model with a larger context window.',
    {
      zh: '仅这条消息（含附件）就超出了此模型的上下文窗口。请缩短消息，或把内容保存为笔记后再提问，也可以选择上下文窗口更大的模型。',
    },
  ),
  noModelAtAddress: row(
    "There is a web page at this address, and no model. Check the provider's API endpoint; it often ends in /v1.",
    {
      zh: '此地址是网页，不是模型接口。请检查供应商的 API 地址，通常以 /v1 结尾。',
    },
  ),
  pageForModel: row('There is a web page at this address, and no model (HTTP {status})', {
    zh: '此地址是网页，不是模型接口（HTTP {status}）',
  }),
  endpointError: row('The endpoint reported an error: {reason}', {
    en: 'The provider reported an error: {reason}',
    zh: '供应商返回了错误：{reason}',
  }),
  noAnswerSent: row('The endpoint sent no answer: {reason}', {
    en: 'The provider sent no answer: {reason}',
    zh: '供应商没有返回回答：{reason}',
  }),
  brokenJson: row('The endpoint sent broken JSON: {reason}', {
    en: 'The provider sent something that cannot be read: {reason}',
    zh: '供应商返回了无法识别的内容：{reason}',
  }),
  endlessAnswer: row('The endpoint sent an answer without end', {
    en: 'The provider sent an answer without end',
    zh: '供应商返回的内容没有结尾',
  }),
  contentFilter: row('Provider finish_reason: content_filter', {
    en: 'The provider has declined this content',
    zh: '内容未通过供应商的审核',
  }),
  endedByProvider: row('Provider finish_reason: {reason}', {
    en: 'The provider has stopped this answer ({reason})',
    zh: '供应商中止了此回答（{reason}）',
  }),
  silence: row('Network silence: the model has sent nothing for {n} s. Try again, or choose another model.', {
    zh: '模型长时间没有响应。请重试，或换一个模型。',
  }),
  lostInAnswer: row(
    'Network connection lost in the middle of the answer. What has arrived is kept. Send the message again.',
    {
      zh: '回答尚未结束，网络连接已断开。已收到的内容已保留，请重新发送。',
    },
  ),
  connectionLost: row('Network connection lost. Try again.', { zh: '网络连接已断开。请重试。' }),
  modelTooSlow: row('The model did not answer within {n} seconds', { zh: '模型在 {n} 秒内没有响应' }),
  noProvider: row('Provider not found', { zh: '此模型的供应商已不存在' }),
  noModelToCompact: row('No model available for compaction', { zh: '没有可用于压缩的模型' }),
  compactRefused: row('Compact API error: {reason}', { zh: '压缩失败：{reason}' }),
  noSummary: row('Compaction failed: the model sent no summary', { zh: '压缩失败：模型没有返回摘要' }),
  noModelToClassify: row('No model configured for auto-classify', { zh: '尚未配置用于分类的模型' }),
  noTools: row('No tool is available for this run', { zh: '此次运行没有可用的工具' }),
  sessionGone: row('Session not found: {id}', {
    en: 'This conversation no longer exists',
    zh: '此对话已不存在',
  }),

  // Notes and files
  vaultMissing: row('The vault folder cannot be found: {path}', {
    en: '{path} cannot be found. It may have been moved, or its drive is not connected. Nothing in it was changed.',
    zh: '找不到 {path}。它可能已被移动，或所在磁盘未连接。其中的内容没有改动。',
  }),
  noVault: row('Vault not configured', { en: 'No vault is chosen yet', zh: '尚未选择知识库' }),
  noVaultPath: row('Vault path not configured', { en: 'No vault is chosen yet', zh: '尚未选择知识库' }),
  outsideVault: row('Path outside vault', {
    en: 'This file or folder lies outside the vault. Choose one inside it.',
    zh: '此文件或文件夹不在知识库内。请选择知识库内的文件或文件夹。',
  }),
  noFolderAtRoot: row(
    'This computer has no such folder. For a file of the vault, leave out the first "/": {path}',
    {
      en: 'This computer has no folder for /{path}',
      zh: '此电脑上没有 /{path} 所在的文件夹',
    },
  ),
  notUtf8: row('The file is not UTF-8 text', {
    en: 'This note is not stored as UTF-8 text, so nothing can be written into it here.',
    zh: '此笔记不是 UTF-8 文本，无法在此写入内容。',
  }),
  foreignProperties: row('The properties of this note are written in a form that cannot be changed here', {
    zh: '此笔记的属性采用了无法在此修改的写法。',
  }),
  duplicateFile: row('DUPLICATE_FILE:{path}', {
    en: 'Something else already has this name. Choose another one.',
    zh: '已有同名的文件或文件夹，请换一个名称。',
  }),
  folderGone: row('The folder "{folder}" is no longer there. Choose another one.', {
    zh: '文件夹「{folder}」已不存在，请另选一个。',
  }),
  fileTooLarge: row('This file is too large to be shown', {
    en: 'This file is too large to be shown here. Open it with another program.',
    zh: '文件过大，无法在此显示。请用其他程序打开。',
  }),
  mayNotRead: row('This file may not be read ({code})', {
    en: 'Marigrove may not read this file. Check its rights.',
    zh: '没有读取权限。请检查文件的权限。',
  }),
  notRegular: row('Not a regular file: {path}', { zh: '这不是普通文件：{path}' }),
  keepsChanging: row('Another program keeps changing this file. Try again later.', {
    zh: '另一个程序正在不断修改此文件，请稍后重试。',
  }),
  isChanging: row('Another program is changing this file. Try again later.', {
    zh: '另一个程序正在修改此文件，请稍后重试。',
  }),
  hasChanged: row('Another program has changed {name} at the same moment', {
    zh: '另一个程序刚刚修改了 {name}',
  }),
  noBackup: row('Nothing was changed, because no backup could be made: {reason}', {
    zh: '无法备份，因此没有作任何修改：{reason}',
  }),
  fileNotRead: row('Failed to read file', { en: 'This file could not be read', zh: '无法读取文件' }),
  noImageAt: row('无法解析图片路径: {link}', { en: 'There is no image at {link}' }),
  notAFolderName: row('Not a name for a folder: {name}', {
    en: 'This cannot be the name of a folder: {name}',
    zh: '不能用作文件夹名称：{name}',
  }),
  noOpener: row('No program to open it with: please install xdg-utils', {
    zh: '没有可打开它的程序，请安装 xdg-utils',
  }),
  noProgram: row('No program could open it', {
    en: 'This computer has no program for it. Install one and try again.',
    zh: '本机没有可打开它的程序，请安装后重试。',
  }),
  notToOpen: row('Only web and mail addresses can be opened, not {name}', { zh: '只能打开网页和邮件地址' }),
  noGit: row('Please install Git for Windows', { zh: '请安装 Git for Windows' }),
  notReady: row('This part of Marigrove is not available yet', {
    zh: 'Marigrove 的这一部分尚未就绪，请稍后重试。',
  }),

  // Web pages and addresses
  noPage: row('There is no page at this address ({status})', {
    en: 'There is no page at this address. Check it.',
    zh: '此地址没有网页。请检查地址。',
  }),
  siteBroken: row('The site has a problem of its own ({status}). Try again later', {
    en: 'The site has a problem of its own. Try again later.',
    zh: '该网站暂时出现故障，请稍后重试。',
  }),
  siteRefuses: row(
    'The site does not show this page to programs ({status}). Copy its text from your browser',
    {
      en: 'The site does not show this page to programs. Copy its text from your browser.',
      zh: '该网站不允许程序读取此网页。请在浏览器中复制其内容。',
    },
  ),
  noText: row('There is no text on this page', {
    en: 'There is no text on this page.',
    zh: '此网页上没有文字。',
  }),
  notAPage: row(
    'This is no page to read but {type}. With bash: curl -L -o FILE URL, then pdftotext FILE - for a PDF',
    {
      en: 'There is no web page at this address but another kind of file.',
      zh: '此地址不是网页，而是其他类型的文件。',
    },
  ),
  loadingTimedOut: row('Loading the page timed out after {n}s', {
    en: 'The page took too long. Try again later.',
    zh: '网页加载超时，请稍后重试。',
  }),
  readingTimedOut: row('Reading the page timed out after {n}s', {
    en: 'The page took too long. Try again later.',
    zh: '网页加载超时，请稍后重试。',
  }),
  pageTooSlow: row('The page takes too long to read', {
    en: 'The page took too long. Try again later.',
    zh: '网页加载超时，请稍后重试。',
  }),
  internalAddress: row('Access to internal addresses is not allowed: {host}', {
    zh: '不允许访问内部地址：{host}',
  }),
  invalidAddress: row('Invalid URL: {address}', { zh: '地址无效：{address}' }),
  unsupportedProtocol: row('Unsupported protocol: {name}. Only http/https allowed.', {
    zh: '仅支持 http 和 https 地址',
  }),
  otherSite: row('Redirected to another site: {host}', { zh: '此地址转到了另一个网站：{host}' }),
  redirectedTooOften: row('Redirected too many times', { zh: '此地址转向次数过多' }),

  // Queries
  indexNotReady: row('Database not initialized', {
    en: 'The index is not ready yet. Try again in a moment.',
    zh: '索引尚未就绪，请稍后重试。',
  }),
  onlySelect: row('Only SELECT queries are allowed', { zh: '仅允许 SELECT 查询' }),
  queryTooSlow: row('The query took longer than {n} seconds', { zh: '查询超过 {n} 秒，已停止' }),
  queryTooLarge: row('The query needed too much memory', { zh: '查询占用内存过多，已停止' }),
  figuresNotLoaded: row('Failed to query analytics', { zh: '统计数据查询失败' }),
  answerTooLarge: row('The answer is too long: select fewer rows or columns', {
    zh: '结果过长，请减少行数或列数',
  }),

  // Tasks
  noJob: row('Job not found', { en: 'This task no longer exists', zh: '此任务已不存在' }),
  incompleteJob: row('The task is incomplete', { zh: '任务信息不完整' }),
  noJobModel: row('[schedule] no model configured for job chat', {
    en: 'No model is set up for tasks',
    zh: '尚未配置运行任务的模型',
  }),
  invalidCron: row('Invalid cron expression: "{expression}"', { zh: 'Cron 表达式无效。' }),
  intervalTooShort: row('Interval must be at least {n} seconds', { zh: '间隔至少为 1 分钟。' }),
  timeIsPast: row('One-shot time must be in the future', { zh: '一次性任务的时间必须晚于现在。' }),
  goalUnjudged: row(
    'The goal has paused, because nobody could judge how far it is. Open the conversation to resume it.',
    { zh: '无法判断目标的进度，目标已暂停。请打开对话恢复目标。' },
  ),
  goalOutOfTurns: row(
    'The goal has paused, because it has used all its turns. Open the conversation to resume it.',
    { zh: '目标的轮数已用完，目标已暂停。请打开对话恢复目标。' },
  ),
  goalOutOfTokens: row(
    'The goal has paused, because it has used all its tokens. Open the conversation to resume it.',
    { zh: '目标的 Token 预算已用完，目标已暂停。请打开对话恢复目标。' },
  ),
  jobStopped: row('The task was stopped', { zh: '任务已停止' }),
  jobTimedOut: row('Job execution timed out after {n}s', {
    en: 'The task took too long and was stopped.',
    zh: '任务运行时间过长，已停止。',
  }),

  // Inbox
  analysisFailed: row('分析失败: {reason}', { en: 'The analysis failed: {reason}' }),
  unreadableAnalysis: row('无法解析 AI 返回的 JSON 数据', { en: 'The answer of the AI cannot be read' }),

  // Skills and memories
  linkedSkill: row('The skill is only linked from the skills folder', {
    zh: '此技能只是链接，实际文件不在技能文件夹中',
  }),
  unreadableClassification: row('{problem}。原始响应:\n{answer}', {
    en: 'The answer of the model cannot be read. It said:\n{answer}',
  }),
  classificationRefused: row('API 返回 {reason}', { en: 'The model refused: {reason}' }),
  memoryClosed: row('The memory store has been closed', {
    en: 'The memory store has been closed. Try again.',
    zh: '记忆库已关闭，请重试。',
  }),
  embeddingUnreachable: row('embedding 网络错误: {reason}', {
    en: 'The embedding model cannot be reached: {reason}',
  }),
  embeddingTooSlow: row('embedding 请求超时（{n}s），请检查 baseURL 是否可达: {url}', {
    en: 'The embedding model did not answer within {n} s. Check its address: {url}',
  }),
  embeddingRefused: row('embedding 请求失败 {reason}', { en: 'The embedding model refused: {reason}' }),
  noVector: row('The endpoint did not answer with a vector', { zh: '此地址没有返回向量' }),
  noEmbeddingProvider: row('Provider 不存在: {id}', {
    en: 'The provider of this model no longer exists',
    zh: '此模型的供应商已不存在',
  }),
  noEmbeddingModel: row('未找到 kind=embedding 的模型: {id}', {
    en: 'This embedding model no longer exists',
    zh: '此 Embedding 模型已不存在',
  }),

  // MCP servers
  noServer: row('MCP server "{name}" not found', { zh: 'MCP 服务器「{name}」已不存在' }),
  serverNotConnected: row('MCP server "{name}" is not connected', { zh: 'MCP 服务器「{name}」未连接' }),
  serverTooSlow: row('MCP server "{name}" startup timed out after {n}s', {
    en: 'The server did not answer within {n} seconds',
    zh: '服务器在 {n} 秒内没有响应',
  }),
  serverClosed: row('The server closed the connection', { zh: '服务器已断开连接' }),
  serverEnded: row(
    'The server has ended by itself (code {code}). Run its command in a terminal to see why.',
    { zh: '服务器已自行退出（代码 {code}）。可在终端中运行该命令查看原因。' },
  ),
  serverKilled: row('The server has ended by itself ({signal}). Run its command in a terminal to see why.', {
    zh: '服务器已自行退出（{signal}）。可在终端中运行该命令查看原因。',
  }),
  commandNotFound: row('The command "{command}" was not found. Install it, or enter its full path.', {
    zh: '找不到命令「{command}」。请先安装，或填写完整路径。',
  }),
  noServerAtAddress: row('There is no MCP server at this address. Check it, and the kind of connection.', {
    zh: '此地址没有 MCP 服务器。请检查地址和连接方式。',
  }),

  // Chat apps
  feishuIncomplete: row('Feishu appId or appSecret missing', {
    en: 'Enter the App ID and the App Secret of Feishu',
    zh: '请填写飞书的 App ID 和 App Secret',
  }),
  telegramIncomplete: row('Telegram bot token missing or invalid (expected "<id>:<token>")', {
    zh: '请填写有效的 Telegram Bot Token',
  }),
  slackIncomplete: row('Slack bot token missing or invalid (expected xoxb- prefix)', {
    zh: '请填写有效的 Slack Bot Token，以 xoxb- 开头',
  }),
  slackAppTokenMissing: row('Slack app token missing or invalid (expected xapp- prefix for Socket Mode)', {
    zh: '请填写有效的 Slack App Token，以 xapp- 开头',
  }),
  discordIncomplete: row('Discord bot token missing', { zh: '请填写 Discord Bot Token' }),
  dingtalkIncomplete: row('Dingtalk appKey or appSecret missing', {
    en: 'Enter the App Key and the App Secret of DingTalk',
    zh: '请填写钉钉的 App Key 和 App Secret',
  }),
  wecomIncomplete: row('WeCom requires corpId, secret and agentId', {
    en: 'Enter the Corp ID, the Secret and the Agent ID of WeCom',
    zh: '请填写企业微信的 Corp ID、Secret 和 Agent ID',
  }),
  telegramRefused: row('Telegram getMe returned not ok', { zh: 'Telegram 拒绝了此机器人' }),
  feishuRefused: row('feishu authentication failed', { zh: '飞书认证失败' }),
  dingtalkRefused: row('dingtalk authentication failed', { zh: '钉钉认证失败' }),
  wecomRefused: row('wecom authentication failed', { zh: '企业微信认证失败' }),
  slackRefused: row('auth failed', { zh: '认证失败' }),
  noLongConnection: row('The long connection does not open: {reason}', { zh: '无法建立长连接：{reason}' }),
  noBotAnswer: row('No answer of the Bot API (HTTP {status})', { zh: 'Bot API 没有响应（HTTP {status}）' }),
  channelTestFailed: row('connection test failed', { en: 'The connection test failed', zh: '连接测试失败' }),
  /** No failure, and neither is the next one: what the test of a bot says when all is well. */
  botConnected: row('Connected ({n}ms)', { zh: '已连接（{n}ms）' }),
  onlyCredentials: row('凭据有效（入站监听待支持）{latency}', {
    en: 'The credentials are valid. Messages cannot be received yet.{latency}',
  }),
  answerTimedOut: row('运行超过 {n} 小时，已停止', {
    en: 'The answer took longer than {n} hours and was stopped',
  }),
  channelNotSetUp: row('尚未配置该平台', { en: 'This platform is not set up yet' }),

  // Images
  emptyImage: row('The generated image is empty.', { zh: '生成的图片是空的' }),
  strangeImageAnswer: row('Image provider returned non-JSON response ({status})', {
    en: 'The image provider sent something that cannot be read ({status})',
    zh: '图片供应商返回了无法识别的内容（{status}）',
  }),
  imageRefused: row('Image provider request failed ({status}): {reason}', {
    en: 'The image provider refused the request ({status}): {reason}',
    zh: '图片供应商拒绝了请求（{status}）：{reason}',
  }),
  imageNotLoaded: row('Generated image download failed{reason}', {
    en: 'The generated image could not be downloaded',
    zh: '生成的图片下载失败',
  }),
  noImage: row('The provider made no image: {reason}', { zh: '供应商没有生成图片：{reason}' }),

  // Speech
  speechFailed: row('TTS 合成失败: {reason}', { en: 'Speech could not be generated: {reason}' }),
  speechRefused: row('TTS API HTTP {status}: {reason}', {
    en: 'The voice provider refused the request ({status}): {reason}',
    zh: '语音供应商拒绝了请求（{status}）：{reason}',
  }),
  speechIsWebPage: row('TTS API sent a web page instead of audio', {
    en: 'There is a web page at this address, and no audio',
    zh: '此地址返回的是网页，而不是音频',
  }),
  noSpeech: row('TTS API sent no audio: {reason}', {
    en: 'The voice provider sent no audio: {reason}',
    zh: '语音供应商没有返回音频：{reason}',
  }),
  emptySpeech: row('TTS API returned empty audio data', {
    en: 'The voice provider sent empty audio',
    zh: '语音供应商返回了空的音频',
  }),
  speechFieldMissing: row('{label} has not been entered for this address', { zh: '请填写 {label}' }),
  speechNotSetUp: row('NOT_CONFIGURED: {reason}', {
    en: 'Choose a provider in Settings → Voice and enter its API key.',
    zh: '请在「设置 → 语音」中选择供应商并填写 API Key。',
  }),

  // Providers of searches and images
  searchKeyRefused: row('Authentication failed: HTTP {status}', { zh: '认证失败：HTTP {status}' }),
  noConnection: row('Connection failed: {reason}', { zh: '连接失败：{reason}' }),
  noAnswerInTime: row('The operation was aborted due to timeout', {
    en: 'There was no answer in time',
    zh: '等待响应超时',
  }),
  skillsNotReset: row('Reset failed: {reason}', { en: '{reason}', zh: '{reason}' }),
  nameMissing: row('Provider id and name are required', {
    en: 'Enter a name for the provider',
    zh: '请填写供应商名称',
  }),
  invalidBaseUrl: row('Invalid baseURL format', { en: 'This is not a valid address', zh: '地址格式无效' }),
  baseUrlNotWeb: row('baseURL must use http or https protocol', {
    en: 'The address has to begin with http:// or https://',
    zh: '地址应以 http:// 或 https:// 开头',
  }),
  noBaseUrl: row('No baseURL configured for this provider.', {
    en: 'This provider has no address yet',
    zh: '此供应商尚未填写地址',
  }),

  // Results of the agent's tools, which the cards in a conversation show
  aborted: row('Request was aborted', { en: 'Stopped', zh: '已停止' }),
  notRun: row('Not run: the request ended before this call.', {
    en: 'Not run, because the answer had ended before',
    zh: '未执行：回答已先行结束',
  }),
  interruptedCall: row('No result: the call was interrupted.', { zh: '调用已中断，没有结果。' }),
  stoppedCall: row('Stopped before it ended. What it had begun may have taken effect.', {
    zh: '已在完成前停止，此前的操作可能已经生效。',
  }),
  brokenArguments: row(
    'The arguments are no valid JSON object ({reason}). JSON wants double quotes around names and texts, and in a text \\" for a quote, \\n for a line end and \\\\ for a backslash. If they were cut off, send less at once.',
    { en: 'The model gave invalid arguments', zh: '模型给出的参数无效' },
  ),
  invalidArguments: row('Invalid arguments for {name}: {reason}', { zh: '模型给出的参数无效：{reason}' }),
  noTool: row('There is no tool named {name}. The tools are: {names}', {
    en: 'There is no tool named {name}',
    zh: '没有名为 {name} 的工具',
  }),
  toolSwitchedOff: row('The user has switched this tool off. Go on without it.', {
    zh: '用户已关闭此工具。请不使用它继续。',
  }),
  silentAfterTools: row(
    'The model has used its tools, but said nothing about it. Ask it what came of it, or choose another model.',
    { zh: '模型使用了工具，但没有说明结果。请询问它结果如何，或换一个模型。' },
  ),
  callLoop: row(
    'The model made the same call again and again, so it was stopped. Tell it what to do instead, or choose another model.',
    { zh: '模型不断重复同一个操作，因此已停止。请告诉它换一种做法，或换一个模型。' },
  ),
  editFailed: reasonOf('Edit failed'),
  listFailed: reasonOf('List failed'),
  captureFailed: reasonOf('Capture failed'),
  goalFailed: reasonOf('Failed to create goal'),
  globFailed: reasonOf('glob failed'),
  searchFailed: reasonOf('Search failed'),
  grepFailed: reasonOf('grep failed'),
  fetchFailed: reasonOf('Fetch failed'),
  noTitle: row('Title cannot be empty', { en: 'There was no title given', zh: '没有指定标题' }),
  noConversation: row('No active session', {
    en: 'This works only in a conversation',
    zh: '只能在对话中使用',
  }),
  emptyMemory: row('content must not be empty', {
    en: 'There was nothing given to remember',
    zh: '没有指定要记住的内容',
  }),
  titleFailed: reasonOf('Failed to set title'),
  skillListFailed: reasonOf('Failed to list skills'),
  skillDeletionFailed: reasonOf('Failed to delete skill'),
  writeFailed: reasonOf('Write failed'),
  oldTextNotFound: row('old_string not found in file', {
    en: 'The file does not hold the text that was to be replaced',
    zh: '文件中没有找到要替换的内容',
  }),
  oldTextNotUnique: row('old_string is not unique ({n} occurrences)', {
    en: 'The text that was to be replaced stands {n} times in the file',
    zh: '要替换的内容在文件中出现了 {n} 次',
  }),
  textStandsThere: row('new_string repeats what stands beside old_string on its line', {
    en: 'The new text repeats what stands beside the old one, so nothing was changed',
    zh: '新内容重复了原内容旁边已有的文字，因此没有修改',
  }),
  oldTextEmpty: row('old_string is empty', {
    en: 'There was nothing given that was to be replaced',
    zh: '没有指定要替换的内容',
  }),
  notSeen: row('you have not seen all that stands in this file now. Read it first{how}', {
    en: 'The agent had not seen all that stands in this file now, so nothing was written',
    zh: 'AI 尚未看到此文件现在的全部内容，因此没有写入',
  }),
  notAFolder: row('Path is not a directory', { en: 'This is not a folder', zh: '此路径不是文件夹' }),
  tooLargeToEdit: row('this file is too large for edit_file', {
    en: 'This file is too large for this kind of change, so nothing was written',
    zh: '此文件过大，无法以这种方式修改，因此没有写入',
  }),
  canvasIsThere: row(
    'there is a canvas with this title already. For another text choose another title. To change that one use update_canvas: {id}',
    {
      en: 'There is a canvas with this title already, so nothing was written',
      zh: '已有同名画布，因此没有写入',
    },
  ),
  movedSinceSeen: row(
    'this note is now {path}. Read and change it there. To make another one with the old name, write once more',
    {
      en: 'This note is now {path}, so nothing was written under its old name',
      zh: '此笔记现在位于 {path}，因此没有写入旧名称',
    },
  ),
  goneSinceSeen: row(
    'somebody has deleted, renamed or moved this file since you last saw it. Look for it. To make it anew, write once more',
    {
      en: 'This file was deleted, renamed or moved since the agent last saw it, so nothing was written',
      zh: 'AI 上次读取后，此文件已被删除、重命名或移动，因此没有写入',
    },
  ),
  noteIsElsewhere: row('There is no note at {path}. It is now {place}.', {
    en: 'This note is now {place}',
    zh: '此笔记现在位于 {place}',
  }),
  noNote: row('There is no note at {path}. Use glob to find it.', {
    en: 'There is no note at {path}',
    zh: '{path} 处没有笔记',
  }),
  noteHasName: row('There is no note at {path}. One of those with this name: {place}', {
    en: 'There is no note at {path}, but {place}',
    zh: '{path} 处没有笔记，但有 {place}',
  }),
  notText: row('This file is no text. {hint}', { en: 'This file is not a text', zh: '此文件不是文本' }),
  otherEncoding: row(
    'This text is not stored as UTF-8. Read it with bash: iconv -f ENCODING -t UTF-8 FILE, with the encoding that it was saved in.',
    { en: 'This text is not stored as UTF-8', zh: '此文本不是 UTF-8 编码' },
  ),
  noPattern: row('pattern is empty', { en: 'There was nothing to search for', zh: '没有指定要搜索的内容' }),
  invalidRegex: row('invalid regex: {reason}', {
    en: 'The search pattern is not valid: {reason}',
    zh: '搜索模式无效：{reason}',
  }),
  invalidGlob: row('invalid glob pattern: {reason}', {
    en: 'The search pattern is not valid: {reason}',
    zh: '搜索模式无效：{reason}',
  }),
  noCanvas: row('Canvas not found: {id}', { zh: '找不到画布：{id}' }),
  noSkill: row('Skill not found: {id}', { zh: '找不到技能：{id}' }),
  noProject: row('Project "{name}" not found', { zh: '找不到项目「{name}」' }),
  noMemory: row('memory not found', { en: 'This memory no longer exists', zh: '此记忆已不存在' }),
  memoryNotWhole: row(
    'The note "{name}" cannot be read whole. Open it in an editor, and keep one version of its text.',
    {
      zh: '无法完整读取笔记「{name}」。请在编辑器中打开它，只保留一个版本的内容。',
    },
  ),
  memoryNotReady: row('memory system not initialized', {
    en: 'The memory store is not ready yet',
    zh: '记忆库尚未就绪',
  }),
  noTask: row('Task not found: {id}. It may have expired (tasks are cleaned up a day after completion).', {
    en: 'The output of this command is no longer kept',
    zh: '此命令的输出已不再保留',
  }),
  notesNotKept: row(
    'The command was not run, because the notes could not be copied before it, which protects their texts: {reason}',
    { zh: '命令未执行：执行前需要复制全部笔记以保护内容，但复制失败：{reason}' },
  ),
  commandRefused: row('命令被用户拒绝: {command}\n{reason}', {
    en: 'This command was not allowed: {command}\n{reason}',
  }),
  // The reasons, because the row above also stands for a question that nobody answered.
  personRefused: row('The user has refused this command.', { zh: '用户拒绝了此命令。' }),
  personSilent: row('The user was asked and did not answer in time.', {
    zh: '已询问用户，但用户没有及时回答。',
  }),
  stoppedBeforeConsent: row('The answer was stopped before the user had decided.', {
    zh: '用户尚未决定，回答就已停止。',
  }),
  nobodyToConsent: row('This run has no user who could allow it. Go on without this command.', {
    zh: '此次运行没有可以批准命令的用户。请不执行此命令，继续完成其余工作。',
  }),
  nobodyToAnswer: row(
    'This run has no user who could answer. Go on without, in a way that can be undone, and say so at the end.',
    { zh: '此次运行没有可以回答的用户。请在没有答复的情况下继续，采用可以撤销的方式，并在最后说明。' },
  ),
  oneProviderFailed: row(
    'The provider {name} has failed. Others are set up: {others}. Load the skill of one of them for its request. Reason: {reason}',
    { en: 'The provider {name} has failed: {reason}', zh: '供应商 {name} 请求失败：{reason}' },
  ),
  allFetchProvidersFailed: row('All fetch providers failed ({n} tried). Last: {reason}', {
    zh: '已尝试 {n} 个供应商，均失败。最后的原因：{reason}',
  }),
  allSearchProvidersFailed: row('All search providers failed ({n} tried). Last: {reason}', {
    zh: '已尝试 {n} 个供应商，均失败。最后的原因：{reason}',
  }),
  allKeysRefused: row('All providers returned auth errors. Please check your API keys in Settings.', {
    zh: '所有供应商都拒绝了 API Key。请在设置中检查。',
  }),
  keyRefused: row('认证失败: {reason}', { en: 'The API key was refused: {reason}' }),
  keyExhausted: row('API 限额: {reason}', { en: 'The limit of the API key is reached: {reason}' }),
  providerBroken: row('服务端错误: {reason}', { en: 'The provider has a problem of its own: {reason}' }),
  networkFailed: row('网络错误: {reason}', { en: 'The network failed: {reason}' }),
  turnsUsedUp: row('达到最大轮次限制 ({n} 轮)', { en: 'The sub-agent has used up its {n} turns' }),
  subagentSilent: row('(子 Agent 未产生文本输出)', { en: '(The sub-agent wrote no text)' }),
  subagentOutOfTime: row('Not finished within the time limit of the call. Start what is left anew.', {
    zh: '未能在调用时限内完成，其余部分可重新启动。',
  }),
  subagentNotStarted: row('子 Agent 启动失败: {reason}', { en: 'The sub-agent could not start: {reason}' }),
  chartNoJson: row('JSON 解析失败: {reason}', { en: 'This is not valid JSON: {reason}' }),
  chartNoObject: row('option 必须是 JSON 对象', { en: 'The option has to be a JSON object' }),
  chartNoSeries: row('缺少 series 字段 — 至少需要一个 series 配置', {
    en: '"series" is missing. At least one is needed.',
  }),
  chartEmptySeries: row('series 必须是非空数组', { en: '"series" has to be a list with at least one entry' }),
  chartSeriesNoObject: row('{name} 不是有效对象', { en: '{name} is not a valid object' }),
  chartNoType: row('{name} 缺少 type 字段（如 "line", "bar", "pie" 等）', {
    en: '{name} has no "type", such as "line", "bar" or "pie"',
  }),
  chartStrangeType: row('{name}.type "{type}" 不是已知的图表类型，可能无法渲染', {
    en: '{name}.type "{type}" is not a known chart type and may not be drawn',
  }),
  chartNoData: row('{name} 缺少 data 或 dataset 字段', { en: '{name} has neither "data" nor a "dataset"' }),
  chartIncomplete: row('{name} 还需要: {missing}', { en: '{name} also needs: {missing}' }),
  chartIsMap: row('{name} 是地图，无法绘制，请换一种图表类型', {
    en: '{name} is a map, which cannot be drawn. Choose another type.',
  }),
  chartNoLayout: row('{name} 需要 "layout": "force" 或 "circular"，或为每个节点指定 x 和 y', {
    en: '{name} needs "layout": "force" or "circular", or x and y in each node',
  }),
  chartHasFunction: row('{name} is a function, and a chart runs none. Write a template: {example}', {
    zh: '{name} 是函数，图表不会执行函数。请改用模板：{example}',
  }),
  chartNoNumber: row(
    '{name} is {value}, which is no number. Write 1200 or 82.4 without units, and null for a gap.',
    {
      zh: '{name} 的值 {value} 不是数字。请写成 1200 或 82.4，不带单位；缺失的值写 null。',
    },
  ),
  chartNoDate: row('{name} is {value}, which is no date. Write dates like 2026-01-31.', {
    zh: '{name} 的值 {value} 不是日期。请写成 2026-01-31 的形式。',
  }),
  chartUnknownSeries: row('Unknown series type', { zh: '未知的图表类型' }),
  diagramUnknown: row('No diagram type detected matching given configuration for text: {text}', {
    en: 'The first line names no kind of diagram that is known here',
    zh: '首行没有可识别的图表类型',
  }),
  diagramBroken: row('Error at line {line}, column {column}: {problem}\n{code}\n{indent}^{rest}', {
    zh: '第 {line} 行第 {column} 列有语法错误：\n{code}\n{indent}^',
  }),
  chartTooComplex: row('This chart is too complex to be drawn', { zh: '图表过于复杂，无法绘制' }),
  tooShortToCompact: row('对话内容不足，无法压缩（需要更多对话历史才能生成摘要）', {
    en: 'This conversation is still too short to be compacted',
  }),
  // Last, because it begins with any words.
  timedOut: row('{work} timed out after {n}s', {
    en: '{work} took longer than {n} s',
    zh: '等待超时（{n} 秒）：{work}',
  }),
};

/**
 * Collects the names in braces as a union, by taking the first one and going on with what follows
 * it. "Auth failed (HTTP {status}): {reason}" gives "status", then reads "): {reason}" and gives
 * "reason". A text without braces ends in `never`, and so does the plain type `string`: a row that
 * has been widened to `Failure` has no names for the compiler. Use only letters, digits and
 * underscores in a name. This type would accept others and demand a value for them, but `fill` and
 * `patternOf` look for word characters and would leave such braces as they stand.
 */
type Names<Text extends string> = Text extends `${string}{${infer Name}}${infer Rest}`
  ? Name | Names<Rest>
  : never;
/** What is filled in for the names of a row; `undefined` where it has none. */
type Values<Text extends string> = [Names<Text>] extends [never]
  ? undefined
  : Readonly<Record<Names<Text>, string | number>>;
/**
 * The arguments behind a row, as a tuple, so that the compiler asks for values exactly where the
 * text has names: `errorOf(FAILURES.noVault)` is complete, while `errorOf(FAILURES.sessionGone)`
 * does not compile without an `id`. The options keep the second place in both forms, where errorOf
 * reads them. To pass a cause with a row that has no names, write `errorOf(FAILURES.noVault,
 * undefined, { cause })`.
 */
type Rest<Text extends string> =
  undefined extends Values<Text>
    ? [values?: undefined, options?: ErrorOptions]
    : [values: Values<Text>, options?: ErrorOptions];

/** The text of a row as it is thrown, logged and stored. */
export const textOf = <Text extends string>({ text }: Failure<Text>, ...[values]: Rest<Text>): string =>
  fill(text, values);

/** The error of a row: `throw errorOf(FAILURES.sessionGone, { id })`. */
export function errorOf<Text extends string>(row: Failure<Text>, ...rest: Rest<Text>): Error {
  // The second of the remaining arguments holds the options, so a cause that was passed stays with
  // the error. The row itself is not attached: whoever catches the error can recognise it by its
  // message alone. The values must therefore fit the pattern of the row. With `n: 30` the message
  // can be read back, but with "about 30" it could not, because {n} accepts only digits, points
  // and commas.
  const error = new Error(textOf(row, ...rest), rest[1]);
  // Not every JavaScript engine has had captureStackTrace, so the cast makes it optional and the
  // call is skipped where it is absent. The error then keeps the stack from its construction, with
  // errorOf as the first place.
  const { captureStackTrace } = Error as { captureStackTrace?: (error: Error, below: unknown) => void };
  // The second argument leaves out the frame of errorOf and whatever lies above it. A helper that
  // wraps errorOf would not be left out, and would stand at the top of the stack itself.
  captureStackTrace?.(error, errorOf); // the stack begins where it is thrown
  // Returned and not thrown, so that the caller writes `throw`, from which the compiler knows that
  // the code ends there. The same error can also be handed to a rejected promise.
  return error;
}

/** Whether an error, or the text of one, is one of these, or gives one of these as its reason. */
export const isFailure = (error: unknown, ...rows: readonly Failure[]): boolean =>
  rows.some(({ text }) => patternOf(text).test(messageOf(error)));

/** The row of a thrown or stored text, with what stands in it for the names in braces. */
export function findFailure(text: string): { row: Failure; values: Record<string, string> } | undefined {
  // Object.values keeps the order in which the rows are written, so their place in the table is
  // their priority. "Loading the page timed out after 30s" fits both `loadingTimedOut` and
  // `timedOut`. The first stands earlier and wins, with n = "30"; in the opposite order the page
  // would merely be some {work}. A new row must stand before every row whose pattern also takes
  // its text.
  for (const row of Object.values<Failure>(FAILURES)) {
    // The check for the pieces does more than save time: it ties the row to the beginning of the
    // text, which the expression of a row with fixed first words does not. "Capture failed: There
    // is no page at this address (404)" contains the words of `noPage`, which stands earlier in
    // the table. It is passed over, because the text does not start with them, and `captureFailed`
    // takes the message with the rest as its reason. The expression is still needed afterwards,
    // for the values and for the digits of {n}.
    const match = hasPieces(text, row.text) && patternOf(row.text).exec(text);
    // The row is the very object of the table, so it can be compared by identity. A pattern
    // without names has no `groups`, and spreading undefined gives an empty object, so callers can
    // read `values` without a check. All values are strings here, also those that went in as
    // numbers: 30 comes back as "30".
    if (match) return { row, values: { ...match.groups } };
  }
  // No row fits, as with an error of the system or of a library, and the caller has to look
  // elsewhere. An empty text ends here too, because each row has some fixed words.
  return undefined;
}

/** Whether the fixed pieces of a row follow each other in the text: the regular expression alone takes long to fail on a long one. */
function hasPieces(text: string, pattern: string): boolean {
  // Splitting at the names leaves the fixed words: "Job execution timed out after {n}s" gives "Job
  // execution timed out after " and "s". A row that begins with a name has an empty start, which
  // fits any text. One that ends with a name has an empty last piece, which is found wherever the
  // search stands, so neither case needs a branch.
  const [start = '', ...pieces] = pattern.split(/\{\w+\}/);
  // The position behind the last piece that was found. Each search begins here, so the pieces
  // count only in their order and without overlap. For "Tea timed out after 5s" and the row
  // `timedOut` it starts at 0, moves to 20 behind " timed out after ", and to 22 behind the "s".
  let end = start.length;
  // A necessary condition, not a sufficient one. "Job execution timed out after a few minutes"
  // passes, since an "s" follows somewhere, and is refused only by the expression, which wants
  // digits for {n}. The other way round nothing is lost: the first occurrence of a piece leaves
  // the most text for those behind it, so a later one never needs to be tried. That is what the
  // expression would do, again and again, when a piece is missing from a long text.
  return (
    text.startsWith(start) &&
    pieces.every((piece) => {
      // Searches forward only, and takes the nearest occurrence. What lies between two pieces is
      // the value of a name and is not looked at here; it may be empty.
      const at = text.indexOf(piece, end);
      // Without a find this position is meaningless, because `at` is -1. It is never used then:
      // the next line returns false, and `every` stops at once.
      end = at + piece.length;
      // Position 0 is a find as well: where a row begins with a name and its value is empty, the
      // first piece stands at the very start.
      return at >= 0;
    })
  );
}

/**
 * Fills all names in one pass, so braces inside a value stay as they are and are not filled in
 * turn. The replacement is a function, because in a replacement string signs like "$&" in a
 * message would have a meaning of their own. A name without a value, or with undefined, becomes an
 * empty text, while 0 stays "0". It serves both directions: for the text that is thrown, and for
 * the words of a language with the values that findFailure has regained.
 */
export const fill = (
  text: string,
  values: Readonly<Record<string, string | number | undefined>> = {},
): string => text.replace(/\{(\w+)\}/g, (_, name: string) => String(values[name] ?? ''));

/**
 * The expressions by the text of their row, shared by isFailure and findFailure for as long as the
 * module lives. Nothing is removed; the size is bounded by the number of different texts. Sharing
 * works because the expressions have no "g" or "y" flag: with one, `test` and `exec` would
 * remember a position and begin the next message in its middle.
 */
const patterns = new Map<string, RegExp>();

/** A regular expression with a group for each name in braces: {n} is a number, and a name at the end takes the rest of the text. */
function patternOf(text: string): RegExp {
  // An expression is built at the first use of its row and not when the module loads. findFailure
  // comes here only for rows whose pieces were found in the text.
  const known = patterns.get(text);
  if (known) return known;
  // The group in `split` keeps the names among the pieces: "Auth failed (HTTP {status}): {reason}"
  // becomes "Auth failed (HTTP ", "{status}", "): ", "{reason}" and an empty piece. The filter has
  // to drop that last one, or {reason} would not count as the end; it would get the short form
  // "[^]*?" and match nothing. Names in the middle need the short form, to stop at the next fixed
  // words. "[^]" also takes line breaks, which a reason or a command may contain. Fixed words are
  // escaped, since they hold brackets and points.
  const source = text
    .split(/(\{\w+\})/)
    .filter(Boolean)
    .map((piece, index, { length }) =>
      /^\{\w+\}$/.test(piece)
        ? `(?<${piece.slice(1, -1)}>${piece === '{n}' ? '[\\d.,]+' : index === length - 1 ? '[^]*' : '[^]*?'})`
        : escapeForRegExp(piece),
    )
    .join('');
  // Without "^" a name at the beginning would be looked for at each letter of a long text.
  const pattern = new RegExp(text.startsWith('{') ? `^${source}` : source);
  // Reached only if the expression could be built. Each name may stand once in a text: used twice,
  // it would give two groups of the same name, and the RegExp constructor would throw at the first
  // message that gets this far.
  patterns.set(text, pattern);
  // There is no "$" at the end, so a row that ends in fixed words also fits a text that goes on
  // behind them: "auth failed" takes "auth failed for this bot" too. This is why the longer of two
  // rows with the same beginning has to come first.
  return pattern;
}
