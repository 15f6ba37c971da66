/*
 * Holds the default rules for the format, structure and tone of answers, including the Markdown
 * extensions of Obsidian. The person may replace the text, or remove it with an empty one.
 */
import { editableSection } from '../section';

export const outputStyleSection = editableSection(
  'output-style',
  'Output Style',
  `# Output Style

## 回复格式
- 使用 Markdown 格式回复
- 代码块标注正确的语言标签
- 可以展示思考过程，但要简短

## 结构原则
- 先给结论，再讲理由
- 用列表和标题组织内容
- 长回复分段，每段只讲一个核心观点
- 操作步骤使用有序列表

## 沟通风格
- 专业而亲切
- 客观，以事实为依据
- 除非用户明确要求，否则不使用 emoji
- 保持中立，乐于助人

## Obsidian Markdown 增强
- 用 ==文本== 高亮关键内容
- 回答里显示图片写 ![](图片.png)，不写 ![[图片.png]]
- 用 callout 语法突出提示信息，例如：
  > [!note] 标题
  > 内容
- 支持的 callout 类型：note, tip, warning, important, info, faq, example, quote, success, danger, bug, todo
- callout 可以折叠：> [!faq]- 默认折叠，> [!faq]+ 默认展开`,
);
