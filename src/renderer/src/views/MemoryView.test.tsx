/*
 * Tests the memory view as a whole against a played bridge to the main process. The variable
 * stored is the list that the bridge serves and shortens on a delete, and bridge.play swaps single
 * answers for failing, slow or different ones. Before each test three memories are set up and the
 * view is opened, so a test that needs another setting at the start has to clean up and open it
 * again. What the view asked for is read from bridge.callsOf, which gives the arguments of each
 * call, and what it told the user from the mocked toasts.
 */
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';

import { later, playBridge } from '../../../../tests/support/window/played-bridge';
import { DEFAULT_MEMORY_SYSTEM_CONFIG } from '../../../shared/default-settings';
import type { DreamRunAnswer, MemoryItem } from '../../../shared/types/memory';
import { MemoryView } from './MemoryView';

type ToastSuccess = (title: string, options: { action: { label: string; onClick: () => void } }) => void;
/**
 * vi.mock is moved above the imports, so what its factory uses must be created in vi.hoisted, or
 * it would not exist yet.
 */
const toasts = vi.hoisted(() => ({ error: vi.fn(), success: vi.fn<ToastSuccess>() }));
vi.mock('sonner', () => ({ toast: toasts }));
// The real one renders only the rows in sight, and here is no layout.
vi.mock('virtua', () => ({
  // Every memory becomes a list item in the order of the data, which is what cards() and shown()
  // rely on.
  Virtualizer: ({
    data,
    children,
  }: {
    data: unknown[];
    children: (item: unknown, index: number) => Node;
  }) => (
    <ul>
      {data.map((item, index) => (
        <li key={index}>{children(item, index) as never}</li>
      ))}
    </ul>
  ),
}));

const memory = (id: string, changes: Partial<MemoryItem> = {}): MemoryItem => ({
  id,
  content: `About ${id}`,
  category: 'general',
  source: 'user',
  createdAt: 1,
  updatedAt: 1,
  enabled: true,
  ...changes,
});

/**
 * A function, so that each call makes its own rejected promise. One made ahead would count as
 * unhandled until somebody waits for it.
 */
const full = () => Promise.reject(new Error('The disk is full'));
const onOpenConversation = vi.fn();
let stored: MemoryItem[];
let bridge: ReturnType<typeof playBridge>;

beforeEach(async () => {
  vi.clearAllMocks();
  // Each memory differs in source, layer and state, so the filters tell them apart. Two of the
  // three are enabled.
  stored = [
    memory('a', { provenance: 'c1:m1', layer: 'pinned' }),
    memory('b', { source: 'dream-extract', enabled: false, recallCount: 3, layer: 'semantic' }),
    memory('c', { source: 'elsewhere', category: 'own' }),
  ];
  bridge = playBridge({
    memoryList: async () => stored,
    memoryGetConfig: async () => ({ ...DEFAULT_MEMORY_SYSTEM_CONFIG, enabled: true }),
    memoryDelete: async (id) => void (stored = stored.filter((item) => item.id !== id)),
    memoryCreate: async (item) => item,
  });
  bridge.store('c1', 'Hi');
  // The returned function does nothing and no change is ever announced, so the view has to keep
  // its list right by itself.
  Object.assign(window.internal, { onMemoriesChanged: () => () => {} });
  await open();
});

/**
 * The asynchronous act lets the first reads finish, so the tests start with the loaded view and
 * not with its skeleton.
 */
const open = () =>
  act(async () => void render(<MemoryView models={[]} onOpenConversation={onOpenConversation} />));

const cards = () => screen.getAllByRole('listitem');
/**
 * The pattern knows just a, b and c. A card with other text shows up as undefined.
 */
const shown = () => cards().map((card) => /About [abc]/.exec(card.textContent ?? '')?.[0]);
/**
 * The third argument is passed on to the click event, for instance its detail.
 */
const press = (name: string | RegExp, place = 0, click = {}) =>
  act(async () => void fireEvent.click(screen.getAllByRole('button', { name })[place]!, click));
const type = (field: HTMLElement, value: string) => fireEvent.change(field, { target: { value } });

test('the filters combine, and the one for other sources goes with its last memory', async () => {
  expect(screen.getByText('Enabled: 2/3')).toBeTruthy();
  await press(/^Dream ?1/);
  expect(shown()).toEqual(['About b']);
  // Source and layer must both match: b comes from Dream but is semantic, so nothing is left.
  await press(/^Pinned/);
  expect(screen.getByText('No memories yet')).toBeTruthy();
  // A second press takes the layer filter off again. Otherwise c, which has no layer, would stay
  // hidden below.
  await press(/^Pinned/);
  await press(/^Other/);
  expect(shown()).toEqual(['About c']);
  await press('Delete');
  // With c gone there are no other sources, and the view falls back to all memories instead of
  // showing an empty list.
  expect(shown()).toEqual(['About a', 'About b']);
  expect(screen.queryByRole('button', { name: /^Other/ })).toBeNull();
});

test('a deleted memory comes back with "Undo"', async () => {
  const before = stored;
  await press('Delete');
  expect(shown()).toEqual(['About b', 'About c']);
  const undo = toasts.success.mock.calls[0]?.[1].action;
  expect(undo?.label).toBe('Undo');
  // The played answer puts the old list back and, through the comma, returns the item.
  bridge.play({ memoryCreate: async (item) => ((stored = before), item) });
  await act(async () => undo?.onClick());
  expect(bridge.callsOf('memoryCreate')).toEqual([[before[0]]]);
  expect(shown()).toEqual(['About a', 'About b', 'About c']);
});

test('a double click on a card counts once, because another card has taken its place', async () => {
  await press('Delete', 0, { detail: 1 });
  // Now b stands in first place. The browser counts quick clicks in detail, and the 2 marks this
  // one as the second half of a double click.
  await press('Delete', 0, { detail: 2 });
  expect(bridge.callsOf('memoryDelete')).toEqual([['a']]);
});

test('a change that cannot be stored is reported, and what was typed stays', async () => {
  // Two calls reject, while the toggle answers null, which the view must report as well.
  bridge.play({ memoryUpdate: full, memoryCreate: full, memoryToggle: async () => null });
  await press('Edit');
  type(screen.getByRole('textbox', { name: 'Edit' }), ' New text ');
  await press('Save');
  // The text is sent without its outer spaces, but the draft keeps them, as the later checks show.
  expect(bridge.callsOf('memoryUpdate')).toEqual([['a', { content: 'New text' }]]);
  expect(toasts.error).toHaveBeenCalledWith(expect.any(String), { description: 'The disk is full' });

  // The first card is being edited and has no "Edit" button, so place 0 is now b.
  await press('Edit', 0); // of the next card
  expect(screen.getByRole('textbox', { name: 'Edit' })).toHaveProperty('value', 'About b');
  cleanup(); // another view is opened, and this one again
  await open();
  await press('Edit', 0);
  // The draft outlives the view. Only "Cancel" drops it, after which the stored text is back.
  expect(screen.getByRole('textbox', { name: 'Edit' })).toHaveProperty('value', ' New text ');
  await press('Cancel');
  await press('Edit');
  expect(screen.getByRole('textbox', { name: 'Edit' })).toHaveProperty('value', 'About a');
  await press('Cancel');

  await press('Add Memory');
  type(screen.getByRole('textbox', { name: /^Enter a memory/ }), 'Likes tea');
  await press('Save');
  // The failed update was the first report, this is the second, and the toggle below makes the
  // third.
  expect(toasts.error).toHaveBeenCalledTimes(2);
  expect(screen.getByRole('textbox', { name: /^Enter a memory/ })).toHaveProperty('value', 'Likes tea');
  cleanup(); // another view is opened, and this one again
  await open();
  expect(screen.getByRole('textbox', { name: /^Enter a memory/ })).toHaveProperty('value', 'Likes tea');
  await press('Cancel');

  await press('Disable'); // of a memory that has been deleted meanwhile
  expect(toasts.error).toHaveBeenCalledTimes(3);
});

test('Escape closes the editors, keeps what was typed, and gives the focus back', async () => {
  // The key goes to whatever has the focus, so this also depends on the editors taking the focus
  // when they open.
  const escape = () => act(async () => void fireEvent.keyDown(document.activeElement!, { key: 'Escape' }));
  await press('Edit');
  type(screen.getByRole('textbox', { name: 'Edit' }), 'New text');
  await escape();
  // The focus may return a little later than the editor closes, so this waits for it.
  await vi.waitFor(() =>
    expect(document.activeElement).toBe(screen.getAllByRole('button', { name: 'Edit' })[0]),
  );
  expect(screen.getByText('Not saved yet')).toBeTruthy();
  await press('Edit');
  expect(screen.getByRole('textbox', { name: 'Edit' })).toHaveProperty('value', 'New text');
  await press('Cancel');
  expect(screen.queryByText('Not saved yet')).toBeNull();

  await press('Add Memory');
  await escape();
  expect(screen.queryByRole('textbox', { name: /^Enter a memory/ })).toBeNull();
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Add Memory' }));
});

test('two clicks on "Save" add one memory, and the category stays for the next', async () => {
  await press('Add Memory');
  type(screen.getByRole('textbox', { name: /^Enter a memory/ }), ' Likes tea ');
  type(screen.getByRole('combobox'), 'preference');
  const save = screen.getByRole('button', { name: 'Save' });
  // Both clicks happen in one go, before the first "Save" can have been answered, so a second
  // memory would show as a second call.
  await act(async () => {
    fireEvent.click(save);
    fireEvent.click(save);
  });
  const made = { content: 'Likes tea', category: 'preference', source: 'user', enabled: true };
  // The rest of the new memory is left open here, and just the fields that come from the form are
  // compared.
  expect(bridge.callsOf('memoryCreate')).toEqual([[expect.objectContaining(made)]]);
  await press('Add Memory');
  expect(screen.getByRole('combobox')).toHaveProperty('value', 'preference');
});

test('whoever adds a memory that the model is not told is told so', async () => {
  // The view opened before the test has already read the settings with memory turned on, so it
  // must be mounted anew.
  cleanup();
  bridge.play({ memoryGetConfig: async () => ({ ...DEFAULT_MEMORY_SYSTEM_CONFIG, enabled: false }) });
  await open();
  await press('Add Memory');
  type(screen.getByRole('combobox'), 'general');
  expect(screen.getByText(/^The assistant will not know this/)).toBeTruthy();
  // With memory off, a general memory brings the warning and a preference does not.
  type(screen.getByRole('combobox'), 'preference');
  expect(screen.queryByText(/^The assistant will not know this/)).toBeNull();
});

test('a change reads only the changed memory, which stays in its place for the next click', async () => {
  bridge.play({ memoryToggle: async () => memory('c', { enabled: false }) });
  // Only a and c can be disabled, as b is already, so place 1 is c.
  await press('Disable', 1);
  expect(shown()).toEqual(['About a', 'About b', 'About c']);
  expect(screen.getByText('Enabled: 1/3')).toBeTruthy();
  await press('Delete', 2);
  expect(shown()).toEqual(['About a', 'About b']);
  // The one call is from opening the view: neither the toggle nor the delete reads the list again.
  expect(bridge.callsOf('memoryList')).toHaveLength(1);
});

test('an older list that arrives late does not bring a deleted memory back', async () => {
  const slow = later<MemoryItem[]>();
  const before = stored;
  bridge.play({ memoryList: () => slow.promise });
  // The focus starts a read that gets the slow answer. The bridge is then switched back, so later
  // reads see the current list.
  fireEvent.focus(window);
  bridge.play({ memoryList: async () => stored });
  await press('Delete');
  // The old list still contains a, which was deleted in the meantime, and must be ignored.
  await act(async () => slow.resolve(before));
  expect(shown()).toEqual(['About b', 'About c']);
});

test('a consolidation is started once and says what it did', async () => {
  const run = later<DreamRunAnswer>();
  bridge.play({ memoryDreamRun: () => run.promise });
  const button = screen.getByRole('button', { name: 'Run Dream' });
  await act(async () => {
    fireEvent.click(button);
    fireEvent.click(button);
  });
  expect(bridge.callsOf('memoryDreamRun')).toHaveLength(1);
  // Added while the run is still going, so "Likes tea" can appear only if the list is read again
  // afterwards.
  stored = [...stored, memory('d', { content: 'Likes tea' })];
  await act(async () =>
    run.resolve({
      extract: { extracted: 1, skipped: false },
      rem: { summaries: 2, skipped: false },
      deep: { archived: 0, promoted: 0, conflicts: 1, aggregates: true },
    }),
  );
  const parts = ['Dream: 2 summaries', 'archived: 0', 'conflicts: 1', 'aggregates rebuilt'];
  // The parts stand next to each other without a gap. The comparison is exact, so the numbers for
  // extracted and promoted must not appear in this line.
  expect(screen.getByText(parts[0]!).parentElement?.textContent).toBe(parts.join(''));
  expect(screen.getByText('Likes tea')).toBeTruthy();
  bridge.play({ memoryDreamRun: full });
  await press('Run Dream');
  expect(screen.getByText('failed')).toBeTruthy();
});

test('the recall test shows what is found, and the worklog what comes from each conversation', async () => {
  bridge.play({ memoryRecall: async () => [{ content: 'Found', category: 'todo', score: 0.5 }] });
  const query = screen.getByRole('textbox', { name: 'Recall Test' });
  type(query, ' tea ');
  await act(async () => void fireEvent.keyDown(query, { key: 'Enter' }));
  expect(bridge.callsOf('memoryRecall')).toEqual([['tea']]);
  // The category is shown by its label and the score with three decimals, so 0.5 becomes 0.500.
  expect(screen.getByText('Found').parentElement?.textContent).toBe('Todoscore 0.500Found');

  await press(/^From “About c1”/);
  await press('Conversation Worklog');
  await press('Extracted: 1');
  expect(within(cards()[0]!).getByText('About a')).toBeTruthy();
  await press('Open Conversation');
  // One call comes from the link on the card of a, the other from the worklog. Both lead to c1,
  // the first half of its provenance.
  expect(onOpenConversation.mock.calls).toEqual([['c1'], ['c1']]);
});
