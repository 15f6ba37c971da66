import { Type } from 'typebox';

import { randomLetters } from '../../shared/random-letters';
import { canvasMeant } from './canvas-tools';
import { defineTool, textEnum } from './define-tool';

const DESCRIPTION = `Declare an output of this conversation that the user can use directly: a document, an image, code, a chart or a report.
Deliverables appear as cards below your answer.
Do NOT call this for ordinary answers, analysis or questions and answers.`;

const text = (description: string) => Type.Optional(Type.String({ description }));

/** The window makes the card from the call and its answer; nothing is stored. */
export const createDeliverableTool = defineTool({
  name: 'create_deliverable',
  label: 'Create Deliverable',
  description: DESCRIPTION,
  parameters: Type.Object({
    type: textEnum(
      ['document', 'image', 'chart', 'html', 'audio', 'video', 'data'],
      'Kind of output; a report and code are a "document"',
    ),
    title: Type.String({ description: 'Title with its extension, e.g. report.md' }),
    source: textEnum(['canvas', 'file', 'inline', 'url'], 'Where the content is'),
    sourceRef: text('Canvas id, file path or URL'),
    content: text('The content itself, for source "inline"'),
    preview: text('A short hint, e.g. "3-page report" or "1024x768"'),
    metadata: Type.Optional(
      Type.Object({
        language: text('Language of code'),
        dimensions: text('Size of an image or video'),
        duration: text('Length of audio or video'),
        format: text('File format'),
      }),
    ),
  }),
  isAside: true,
  parallel: true,
  async run({ type, title, source, sourceRef, content, preview }) {
    if (!sourceRef && !content) {
      return { error: `There is nothing to show: give ${source === 'inline' ? 'content' : 'sourceRef'}` };
    }
    const deliverableId = `del-${Date.now()}-${randomLetters(6)}`;
    const shown = source === 'canvas' && sourceRef ? await canvasMeant(sourceRef) : sourceRef;
    return { success: true, deliverableId, type, title, source, sourceRef: shown, preview };
  },
});
