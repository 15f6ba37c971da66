/*
 * Checks a chart option that a model has written and reports whether it can be shown; nothing is
 * drawn here. The model gets the verdict back, corrects the option if needed, and then puts it
 * into its reply itself.
 */
import { Type } from 'typebox';

import { validateChartOption } from '../../shared/chart-option';
import { defineTool } from './define-tool';

/**
 * The workflow refers to "valid" and to reported errors, so the result of validateChartOption has
 * to keep matching this text.
 */
const DESCRIPTION = `Validate an ECharts option before you show it as a chart. This tool only validates, it does NOT render.
You MUST call it first, and use the option in an \`\`\`echarts code block only after you received valid: true.

Workflow:
1. Build the complete ECharts option as JSON
2. Call render_chart with it as a JSON string
3. If valid is false, fix the reported errors and call it again
4. If valid is true, put the returned option into an \`\`\`echarts code block in your reply

Supported types: line, bar, pie, heatmap, scatter, radar, funnel, gauge, graph, treemap, sunburst, sankey, boxplot, candlestick
Required: series, a non-empty array; for types on axes, such as line and bar, also xAxis and yAxis
The window places title, legend and axes and chooses colors: set none of this. Name colors only where they mean something, such as red for a loss. One title, one grid; else two charts.
Show at most 12 named categories or slices, the rest summed up, but all days, weeks and months. Long names go on the y axis.
Write plain numbers, large ones in millions (say so in the title), years as names of a category axis, dates like 2026-01-31, and formatters as templates, never functions.
Common mistakes: a series without type, an unsupported type, a series without data when there is no dataset, invalid JSON

Example option:
{"title":{"text":"示例"},"tooltip":{},"xAxis":{"type":"category","data":["A","B","C"]},"yAxis":{"type":"value"},"series":[{"type":"bar","data":[10,20,30]}]}`;

/**
 * The model is told to send a string, while accepts also lets an object through, so such a call
 * reaches run instead of failing on its type.
 */
export const renderChartTool = defineTool({
  name: 'render_chart',
  label: 'Render Chart',
  description: DESCRIPTION,
  parameters: Type.Object({
    option: Type.String({ description: 'Complete ECharts option as a JSON string' }),
  }),
  accepts: Type.Object({ option: Type.Union([Type.String(), Type.Object({})]) }),
  parallel: true,
  isHarmless: () => true,
  run({ option }) {
    // Some models send the object itself.
    const result = validateChartOption(typeof option === 'string' ? option : JSON.stringify(option), {
      isStrict: true,
    });
    // An invalid option is a normal result, not an exception: it goes back as it is, for the model
    // to correct. A valid one also gets the request to put it into an echarts code block.
    return result.valid
      ? { ...result, message: '验证通过。请在回复中使用 ```echarts 代码块输出此配置以渲染图表。' }
      : result;
  },
});
