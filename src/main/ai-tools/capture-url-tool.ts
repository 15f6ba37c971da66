import { Type } from 'typebox';

import { validateUrl } from '../../platform/http';
import { FAILURES } from '../../shared/failures';
import { captureUrlToInbox } from '../capture/capture-url';
import { defineTool } from './define-tool';
import { isNamed } from './is-named';

export const captureUrlTool = defineTool({
  name: 'capture_url',
  label: 'Capture URL',
  description: 'Capture a web URL to the inbox.',
  parameters: Type.Object({ url: Type.String({ description: 'URL to capture' }) }),
  isHarmless: ({ url }, question) => isNamed(url, question),
  failure: FAILURES.captureFailed,
  async run({ url }, signal) {
    // A person may save a page of this computer; what a model was told to fetch must not reach it.
    const { path, result } = await captureUrlToInbox(url, { guard: validateUrl, signal });
    const { title, summary, tags, wordCount } = result;
    return { path, title, summary, tags, wordCount };
  },
});
