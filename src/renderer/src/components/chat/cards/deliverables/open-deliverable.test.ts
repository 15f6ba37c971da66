/*
 * Tests where a click on a deliverable leads and which file is written on the way, with a played
 * bridge in place of the real one. The record of files stands for the vault: the bridge reads and
 * writes it, and tests fill or replace it to act as the person who edits or moves files. Calls to
 * the preview callback and to the bridge are then compared with what was expected. The modules
 * under test keep state between tests, so each deliverable gets an id of its own.
 */
import { toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';

import { playBridge } from '../../../../../../../tests/support/window/played-bridge';
import { errorOf, FAILURES } from '../../../../../../shared/failures';
import type { Deliverable } from '../../../../../../shared/types/deliverables';
import { useFilePreviewState } from '../../../../hooks/chat/useFilePreviewState';
import { openDeliverable, showDeliverableInFolder } from './open-deliverable';

/**
 * Text by path. The bridge functions look this variable up when they are called, so a test may
 * assign a whole new record halfway through.
 */
let files: Record<string, string>;
let bridge: ReturnType<typeof playBridge>;
const preview = vi.fn<(path: string) => void>();

beforeEach(() => {
  // By default no note has moved. Some tests replace this function, so it is set again before each
  // one.
  window.internal.findMovedNote = async () => null;
  files = {};
  preview.mockClear();
  bridge = playBridge({
    // The text is enough for the code to take the canvas as one that can be published; it looks at
    // the status in meta only when the text is empty, so meta can be left out.
    canvasRead: async () => ({ content: 'x' }) as never,
    // A missing file is reported in the result and not by a rejection, because the writing code
    // looks for "ENOENT" in the error to find a free name.
    readFileContent: async (path) =>
      path in files ? { content: files[path] ?? '' } : { content: '', error: 'ENOENT: no such file' },
    writeFile: async (path, text) => void (files[path] = text),
  });
});

/**
 * Goes up across all tests. The writing code remembers its files in a map that outlives a test,
 * keyed by source and id when there is no sourceRef; a repeated id would bring back the path of an
 * earlier test.
 */
let count = 0;
const deliverable = (fields: Partial<Deliverable>): Deliverable => ({
  id: `d${++count}`,
  type: 'document',
  title: 'Plan.md',
  source: 'inline',
  createdAt: '',
  conversationId: 'c',
  ...fields,
});

// Both type and path decide: "A/x.PPTX" is of type document but still opens outside, whereas a web
// address is visited whatever its type.
test.each<[string, Partial<Deliverable>, string]>([
  ['a note', { source: 'file', sourceRef: 'A/x.md' }, 'preview A/x.md'],
  ['a picture', { source: 'file', sourceRef: 'A/x.png', type: 'image' }, 'open A/x.png'],
  ['slides', { source: 'file', sourceRef: 'A/x.PPTX' }, 'open A/x.PPTX'],
  ['a page', { type: 'html', title: 'Page.html', content: '<p>' }, 'open Page.html'],
  ['the file of a page', { source: 'file', sourceRef: 'A/x.html', type: 'html' }, 'open A/x.html'],
  ['a page without text', { type: 'html' }, 'nothing'],
  ['a declared text', { title: 'Report.md', content: 'x' }, 'preview Report.md'],
  ['a declared drawing', { title: 'A.svg', content: '<svg>', type: 'image' }, 'open A.svg'],
  ['an address', { source: 'url', sourceRef: 'https://a.example', type: 'chart' }, 'visit https://a.example'],
])('a click on %s', async (_, fields, expected) => {
  await openDeliverable(deliverable(fields), preview);
  // Collects all three ways of opening, so a click that did two things at once would fail as well.
  const done = [
    ...preview.mock.calls.map(([path]) => `preview ${path}`),
    ...bridge.callsOf('openFile').map(([path]) => `open ${String(path)}`),
    ...bridge.callsOf('openExternal').map(([url]) => `visit ${String(url)}`),
  ];
  expect(done.join() || 'nothing').toBe(expected);
});

test('a click on a file reads it again in its open tab, because it may have been deleted', async () => {
  const timesRead = () => useFilePreviewState.getState().previewRefreshTrigger;
  // The trigger is shared state that other tests raise too, so only the difference counts.
  const before = timesRead();
  await openDeliverable(deliverable({ source: 'file', sourceRef: 'A/x.md' }), preview);
  expect(timesRead()).toBe(before + 1);
});

test('a click on a canvas opens the note that it is saved as', async () => {
  bridge.play({ canvasPublish: async (id) => ({ publishedPath: `Filed/${id}.md` }) });
  await openDeliverable(deliverable({ source: 'canvas', sourceRef: 'plan', content: 'Old' }), preview);
  // The empty record shows that the content "Old" was not written: the path comes from publishing
  // the canvas.
  expect([preview.mock.calls, files]).toEqual([[['Filed/plan.md']], {}]);
});

test('a declared text is written once, but never over what a person wrote, and is found where it was filed', async () => {
  // "Plan.md" holds another text, so the first click writes "Plan 2.md"; the second finds its own
  // text there and writes nothing.
  files['Plan.md'] = 'Mine';
  const plan = deliverable({ content: 'First' });
  await openDeliverable(plan, preview);
  await openDeliverable(plan, preview);
  expect(files).toEqual({ 'Plan.md': 'Mine', 'Plan 2.md': 'First' });

  // The file has now been moved and edited. It is still recognised, because the path it was moved
  // from is the one last written for this deliverable.
  files = { 'Plan.md': 'Mine', 'Filed/Plan.md': 'First, with my remarks' };
  window.internal.findMovedNote = async (path) => (path === 'Plan 2.md' ? 'Filed/Plan.md' : null);
  await openDeliverable(plan, preview);
  expect(Object.keys(files)).toEqual(['Plan.md', 'Filed/Plan.md']);
  expect(preview.mock.calls).toEqual([['Plan 2.md'], ['Plan 2.md'], ['Filed/Plan.md']]);
});

test('a note that was renamed is opened and shown at its present place', async () => {
  window.internal.findMovedNote = async (path) => (path === 'Trip.md' ? 'Trip to Rome.md' : null);
  const trip = deliverable({ source: 'file', sourceRef: 'Trip.md' });
  await openDeliverable(trip, preview);
  await showDeliverableInFolder(trip);
  expect([preview.mock.calls, bridge.callsOf('showItemInFolder')]).toEqual([
    [['Trip to Rome.md']],
    [['Trip to Rome.md']],
  ]);
});

// Only the part after the last slash or backslash counts, so a title can't lead out of the vault's
// root. If nothing is left, the name is "Untitled"; a stem of 200 characters is cut to 70 and
// keeps its extension.
test.each([
  ['../../Secrets/Plan.md', 'Plan.md'],
  ['C:\\Temp\\a:b?.html', 'a-b-.html'],
  ['.hidden', 'hidden'],
  ['Report of ../', 'Untitled'],
  [`${'长'.repeat(200)}.md`, `${'长'.repeat(70)}.md`],
])('the file of "%s" is %s', async (title, path) => {
  // The title doubles as content, since a deliverable without text would not be written at all.
  await showDeliverableInFolder(deliverable({ title, content: title }));
  expect(Object.keys(files)).toEqual([path]);
  expect(bridge.callsOf('showItemInFolder')).toEqual([[path]]);
});

test('what cannot be written ends quietly', async () => {
  bridge.play({ writeFile: () => Promise.reject(new Error('Vault not configured')) });
  // The rejected write must be caught inside, or this await would fail the test.
  await openDeliverable(deliverable({ type: 'html', content: 'x' }), preview);
  expect(preview).not.toHaveBeenCalled();
});

test('a picture that no program of this computer opens says so', async () => {
  const say = vi.spyOn(toast, 'error');
  bridge.play({ openFile: () => Promise.reject(errorOf(FAILURES.noProgram)) });
  await openDeliverable(deliverable({ source: 'file', sourceRef: 'A/x.png', type: 'image' }), preview);
  expect(say).toHaveBeenCalledWith('This could not be opened', { description: FAILURES.noProgram.en });
});
