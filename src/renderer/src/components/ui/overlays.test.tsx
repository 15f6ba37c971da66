/*
 * Exercises the sheet, the dialogs and the promise-based questions together, mainly where they
 * compete for Escape, clicks and focus. The component tests run on fake timers, so that
 * transitions and delayed focus changes can be stepped through exactly. The last tests go through
 * the local `ask` helper, which returns to real timers because an answer is delivered by a
 * timeout.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { keepDraft, readDraft } from '../../services/drafts';
import { askConfirm, askText } from './ask';
import { ConfirmDialog } from './ConfirmDialog';
import { Dialog } from './Dialog';
import { DropdownMenu, MenuItem } from './Menu';
import { Sheet } from './Sheet';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/**
 * The timers set React state, so they run inside `act`, which applies the updates before the next
 * assertion.
 */
const wait = (ms: number) =>
  act(() => {
    vi.advanceTimersByTime(ms);
  });
const pressEscape = () => fireEvent.keyDown(document.body, { key: 'Escape' });

test('a sheet slides in after it was drawn, and out before it goes', () => {
  const sheet = (open: boolean) => (
    <Sheet open={open} onOpenChange={() => {}}>
      Details
    </Sheet>
  );
  const { rerender } = render(sheet(true));
  const panel = screen.getByRole('dialog');
  expect(panel.dataset.visible).toBe('false');
  // The sheet becomes visible only after two nested animation frames, which fit into 50 ms.
  wait(50);
  expect(panel.dataset.visible).toBe('true');

  rerender(sheet(false));
  expect(panel.dataset.visible).toBe('false');
  // 100 ms is less than the 300 ms of the slide, so the panel is still mounted, and reopening
  // cancels its removal.
  wait(100);
  rerender(sheet(true)); // reopened during the closing transition, the same panel slides back
  expect(screen.getByRole('dialog')).toBe(panel);
  expect(panel.dataset.visible).toBe('true');

  rerender(sheet(false));
  // 299 ms and then 1 ms meet the 300 ms limit exactly: the panel is still there just before it
  // and gone at it.
  wait(299);
  expect(panel.isConnected).toBe(true);
  wait(1);
  expect(panel.isConnected).toBe(false);
});

test('Escape reaches a question and the sheet under it, but not a sheet under a dialog', () => {
  const onCancel = vi.fn();
  const onOpenChange = vi.fn();
  const onClose = vi.fn();
  const { rerender } = render(
    <Sheet open onOpenChange={onOpenChange}>
      <ConfirmDialog open title="Sure?" onConfirm={() => {}} onCancel={onCancel} />
    </Sheet>,
  );
  pressEscape();
  expect(onCancel).toHaveBeenCalledTimes(1);
  // The sheet ignores an Escape whose default was prevented, so this call shows that the question
  // leaves the event untouched.
  expect(onOpenChange.mock.calls).toEqual([[false]]);

  rerender(
    <Sheet open onOpenChange={onOpenChange}>
      <Dialog open title="Form" onClose={onClose} />
    </Sheet>,
  );
  pressEscape();
  expect(onClose).toHaveBeenCalledTimes(1);
  // Still the one call from the first half: the `Dialog` kept this Escape from the sheet.
  expect(onOpenChange).toHaveBeenCalledTimes(1);
});

test('the second click of a double click does not answer the question that the first one opened', () => {
  const onCancel = vi.fn();
  const { rerender } = render(<button>Delete</button>);
  fireEvent.mouseDown(screen.getByRole('button'), { detail: 1 });
  rerender(<ConfirmDialog open title="Delete?" onConfirm={() => {}} onCancel={onCancel} />);
  const backdrop = screen.getByRole('alertdialog').previousElementSibling!;
  // `detail` is the click count. The press began on the Delete button, and this is the second
  // click of that pair, now landing on the backdrop.
  fireEvent.click(backdrop, { detail: 2 });
  expect(onCancel).not.toHaveBeenCalled();
  // A fresh press and click, both on the backdrop, do cancel.
  fireEvent.mouseDown(backdrop, { detail: 1 });
  fireEvent.click(backdrop, { detail: 1 });
  expect(onCancel).toHaveBeenCalledOnce();
});

test('a question over a dialog takes Escape for itself', () => {
  const onCancel = vi.fn();
  const onClose = vi.fn();
  render(
    <Dialog open title="Form" onClose={onClose}>
      <ConfirmDialog open title="Discard?" onConfirm={() => {}} onCancel={onCancel} />
    </Dialog>,
  );
  pressEscape();
  expect(onCancel).toHaveBeenCalledOnce();
  expect(onClose).not.toHaveBeenCalled();
});

test('a dialog that holds what was typed closes only by its buttons', () => {
  const onClose = vi.fn();
  render(<Dialog open dismissable={false} title="Form" onClose={onClose} />);
  pressEscape();
  expect(onClose).not.toHaveBeenCalled();
  fireEvent.click(screen.getByRole('button'));
  expect(onClose).toHaveBeenCalledOnce();
});

test('a dialog that led to another view leaves the person writing there', () => {
  const window = (open: boolean) => (
    <>
      <main>{open ? <button type="button" autoFocus /> : <div contentEditable tabIndex={0} />}</main>
      <Dialog open={open} title="Search" onClose={() => {}} />
    </>
  );
  const { rerender } = render(window(true));
  rerender(window(false));
  // Closing restores the focus with a timer, so it has to run before the focus can be judged.
  wait(10);
  expect(document.activeElement).toHaveProperty('tagName', 'DIV');
});

test('a question that a menu asked leaves the focus where it was before the menu', () => {
  const window = (isMenuOpen: boolean, isAsking: boolean) => (
    <>
      <button type="button">Row</button>
      {isMenuOpen && (
        <DropdownMenu open trigger={<span />} onCloseAutoFocus={(event) => event.preventDefault()}>
          <MenuItem>Delete</MenuItem>
        </DropdownMenu>
      )}
      <ConfirmDialog open={isAsking} title="Delete?" onConfirm={() => {}} onCancel={() => {}} />
    </>
  );
  const { rerender } = render(window(false, false));
  const row = screen.getByRole('button');
  row.focus();
  rerender(window(true, false));
  act(() => screen.getByRole('menuitem').focus());
  rerender(window(true, true));
  // The menu goes while the question stays open, so what had the focus when the question opened no
  // longer exists when it closes.
  rerender(window(false, true));
  wait(10);
  expect(document.activeElement).not.toBe(row);
  rerender(window(false, false));
  wait(10);
  expect(document.activeElement).toBe(row);
});

/** Waits until the dialog is rendered, and returns the promise of its answer. */
async function ask<Answer>(question: () => Promise<Answer>): Promise<{ answer: Promise<Answer> }> {
  // With fake timers the `setTimeout` that resolves the answer would never fire by itself.
  vi.useRealTimers();
  let answer: Promise<Answer> | undefined;
  // `void` keeps `act` from waiting for the answer, which comes only after the test has clicked or
  // typed.
  await act(async () => void (answer = question()));
  if (!answer) throw new Error('Nothing was asked');
  // The promise is wrapped in an object because an async function that returned it directly would
  // wait for the answer too.
  return { answer };
}

test('any code can ask for a text, which goes on where a reload has cut it short', async () => {
  // Stands for text left from before a reload: the field then starts with "Ne", not with the given
  // "Old".
  keepDraft('sidebar-name:1', 'Ne');
  const { answer } = await ask(() => askText('sidebar-name:1', { title: 'Rename', value: 'Old' }));
  const field = screen.getByRole<HTMLInputElement>('textbox');
  expect(field.value).toBe('Ne');
  fireEvent.change(field, { target: { value: 'New' } });
  fireEvent.submit(field);
  await expect(answer).resolves.toBe('New');
  // Answering drops the draft, so the next question under this name starts from its own value.
  expect(readDraft('sidebar-name:1')).toBeUndefined();
});

test('a cancelled question for a text gives null', async () => {
  const { answer } = await ask(() => askText('sidebar-name:1', { title: 'Rename' }));
  fireEvent.click(screen.getByRole('button', { name: 'Cancel' }));
  await expect(answer).resolves.toBeNull();
});

test('any code can ask for a yes, and the question goes with the answer', async () => {
  const { answer } = await ask(() => askConfirm({ title: 'Delete?', confirmLabel: 'Delete' }));
  fireEvent.click(screen.getByRole('button', { name: 'Delete' }));
  await expect(answer).resolves.toBe(true);
  // The dialog's root is unmounted before the promise resolves, so nothing is left on screen by
  // now.
  expect(screen.queryByRole('alertdialog')).toBeNull();
});
