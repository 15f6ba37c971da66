import { FAILURES, textOf } from '../../../shared/failures';
import { bareTag } from '../../../shared/tags';
import type { Language } from '../../../shared/types/settings';
import { isRecord, listOr, messageOf } from '../../../shared/values';
import { isHiddenFolder, spellAsExisting } from '../lib/folder-spelling';
import { shownText } from '../lib/read-result';

export interface PARAConfig {
  /** Both are empty when no model is selected. */
  providerId: string;
  modelId: string;
  language?: Language;
}

export const DEFAULT_AI_CONFIG: PARAConfig = { providerId: '', modelId: '' };

export interface FolderSuggestion {
  /** Relative to the vault; empty for its top. */
  folder: string;
  reason: string;
  /** The folder does not exist yet. */
  isNew: boolean;
  /** The last folder of its path that there was when it was proposed: the folder itself, unless that is new. */
  within?: string;
}

/** Where a note belongs, and its tags. */
export interface ParaAnalysis {
  folderSuggestions: FolderSuggestion[];
  tags: string[];
  /** Those of the tags that no other note has. Missing when the analysis has failed. */
  newTags?: string[];
  /** Why, or what went wrong, as the text of a row of `FAILURES`. */
  reason: string;
}

const MOST_TAGS = 3;

/** Asks a model where in the vault a note belongs. */
export class PARAService {
  #config: PARAConfig;

  constructor(config: PARAConfig = DEFAULT_AI_CONFIG) {
    this.#config = config;
  }

  /** For the analyses that start from now on. */
  updateConfig(config: PARAConfig): void {
    this.#config = config;
  }

  /** A failed request or an unreadable answer resolves, too: with the failure as the reason. */
  async analyzeDocument(
    content: string,
    allTags: string[],
    folderTree: string,
    allFolders: string[] = [],
    name = '',
  ): Promise<ParaAnalysis> {
    const { providerId, modelId, language = 'en' } = this.#config;
    const prompt = this.buildUserPrompt(content, allTags, folderTree, name);
    const system = this.getSystemPrompt(language);
    try {
      const answer = await window.api.aiGenerateText({ system, prompt, config: { providerId, modelId } });
      const analysis = this.parseJSONResponse(answer);
      if (allFolders.length > 0) this.validateIsNew(analysis, allFolders);
      analysis.folderSuggestions = analysis.folderSuggestions.filter(({ folder }) => !isHiddenFolder(folder));
      return analysis;
    } catch (error) {
      return failure(textOf(FAILURES.analysisFailed, { reason: messageOf(error) }));
    }
  }

  getSystemPrompt(language: Language): string {
    return `# PARA 整理与标签推荐助手

## 核心任务

根据用户提供的 Vault 信息（标签列表、文件夹树）和当前文档内容，以 JSON 格式输出分类建议。

## 工作逻辑

1. **分析文档**：理解文档的核心主题。
2. **匹配路径**：
   - 优先复用：在给定的 FolderTree 中寻找最合适的现有文件夹；
   - 没有合适的现有路径时，建议新路径；
   - 明确说明每个建议的路径是现有的，还是需要创建。
3. **匹配标签**：
   - 优先使用给定标签列表中的标签；
   - 必要时创建新标签（使用 kebab-case）；
   - 明确说明哪些标签是新的。

## 约束与规则

1. **JSON 输出**：必须输出合法的 JSON 格式，不要包含 Markdown 代码块标记。
2. **数量限制**：提供 3 个文件夹建议，最多 3 个标签建议。
3. **命名规范**：新文件夹建议 3-6 字，动宾或名词短语。
${language === 'en' ? '4. **Language**: Output analysis and reasons in English.' : '4. **语言**：分析和原因说明使用中文。'}

## 输出 JSON 结构

{
  "folderSuggestions": [
    { "folder": "完整路径", "isNew": boolean, "reason": "简短推荐理由" }
  ],
  "tags": ["#tag1", "#tag2"],
  "newTags": ["#tag2"],
  "reason": "整体分类逻辑摘要"
}`;
  }

  buildUserPrompt(content: string, allTags: string[], folderTree: string, name = ''): string {
    return [
      '## 当前 Vault 信息',
      '',
      '**现有标签列表**:',
      allTags.join(', ') || '(暂无标签)',
      '',
      '**现有文件夹结构 (Folder Tree)**:',
      folderTree,
      '',
      '## 待分析文档内容',
      '',
      ...(name ? [`**文件名**: ${name}`, ''] : []),
      '```markdown',
      content,
      '```',
      '',
      '请输出 JSON 格式的 PARA 分类建议。',
    ].join('\n');
  }

  /** Accepts the JSON with or without a code fence, and no other text around it. */
  parseJSONResponse(text: string): ParaAnalysis {
    try {
      const answer: unknown = JSON.parse(text.replaceAll('```json', '').replaceAll('```', '').trim());
      if (!isRecord(answer)) throw new Error('The answer is no record');
      return {
        folderSuggestions: listOr(answer.folderSuggestions).map((suggestion) => {
          if (!isRecord(suggestion)) throw new Error('A suggestion is no record');
          const { folder, reason, isNew } = suggestion;
          // Many models begin paths in the vault with a slash, and some write line breaks and blanks into them.
          const path = shownText(folder)
            .replace(/\s*\p{Cc}\s*/gu, ' ')
            .replace(/ *([/\\]) */g, '$1')
            .replace(/^[\s/\\]+/, '')
            .trimEnd();
          return { folder: path, reason: shownText(reason), isNew: Boolean(isNew) };
        }),
        tags: readTags(answer.tags),
        newTags: readTags(answer.newTags),
        reason: shownText(answer.reason),
      };
    } catch {
      return failure(textOf(FAILURES.unreadableAnalysis));
    }
  }

  /** Corrects which folders exist, in their own spelling. */
  validateIsNew(analysis: ParaAnalysis, allFolders: string[]): void {
    for (const suggestion of analysis.folderSuggestions) {
      const folder = spellAsExisting(suggestion.folder, allFolders);
      const isInside = allFolders.some((parent) => folder.startsWith(`${parent}/`));
      if (allFolders.includes(folder)) suggestion.isNew = false;
      else if (!isInside) suggestion.isNew = true;
      suggestion.folder = folder;
    }
  }
}

const readTags = (tags: unknown): string[] =>
  listOr(tags)
    .map(shownText)
    .filter((tag) => bareTag(tag) !== '')
    .slice(0, MOST_TAGS);

const failure = (reason: string): ParaAnalysis => ({ folderSuggestions: [], tags: [], reason });
