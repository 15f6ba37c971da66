/*
 * Checks both kinds of draft through a real form: `useDraft`, which outlives the form, and
 * `useForm`, which ends with it. The helpers type into the fields and read back what is shown,
 * while `readDraft` looks at what the draft service holds. One test leaves the `act` environment
 * for a while, because it depends on the moment between the first drawing and React's
 * subscription.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';

import { later } from '../../../../tests/support/window/played-bridge';
import { Input } from '../components/ui/Input';
import { Screens } from '../components/ui/Screens';
import { readDraft } from '../services/drafts';
import { type Draft, useDraft, useForm } from './useDraft';

interface Stored {
  name: string;
  prompt: string;
}

interface FormProps {
  stored: Stored;
  onSave?: () => Promise<boolean>;
  /**
   * Replaces the hook under test; without it the form uses `useDraft` under the name `task:7`. It
   * must not change while a form is mounted, since it is called as a hook.
   */
  useState?: (stored: Stored & { enabled: boolean }) => Draft<Stored & { enabled: boolean }>;
}

function Form({ stored, onSave, useState = (fields) => useDraft('task:7', fields) }: FormProps) {
  // The checkbox counts as stored with true, so unticking it is a change as well.
  const draft = useState({ ...stored, enabled: true });
  return (
    <form onSubmit={() => onSave && void draft.save(onSave)}>
      {(['name', 'prompt'] as const).map((key) => (
        <Input
          key={key}
          aria-label={key}
          stored={stored[key]}
          value={draft.value[key]}
          onChange={({ target }) => draft.change({ [key]: target.value })}
        />
      ))}
      <input
        type="checkbox"
        checked={draft.value.enabled}
        onChange={({ target }) => draft.change({ enabled: target.checked })}
      />
    </form>
  );
}
const field = (name: string) => screen.getByRole<HTMLInputElement>('textbox', { name });
const type = (name: string, value: string) => fireEvent.change(field(name), { target: { value } });
const box = () => screen.getByRole<HTMLInputElement>('checkbox');
const shown = () => [field('name').value, field('prompt').value, box().checked];

test('a draft is there again when its form is opened anew, and a form of the settings is empty then', () => {
  const stored = { name: 'A', prompt: '' };
  // Undefined selects the default of `Form`, which is `useDraft`.
  for (const useState of [undefined, useForm]) {
    const { rerender } = render(<Form stored={stored} useState={useState} />);
    type('name', 'Ab');
    fireEvent.click(box());
    expect(shown()).toEqual(['Ab', '', false]);
    expect(field('name').getAttribute('aria-description')).toBe('Not saved yet');
    // The stored name has caught up with the typed one, so the field must no longer be marked as
    // unsaved.
    rerender(<Form stored={{ ...stored, name: 'Ab' }} useState={useState} />);
    expect(field('name').getAttribute('aria-description')).toBeNull();
    cleanup();
    render(<Form stored={stored} useState={useState} />);
    expect(shown()).toEqual(useState ? ['A', '', true] : ['Ab', '', false]);
    cleanup();
  }
});

// Stored key, then what the field shows after the form was hidden. Over `sk` the typed `half` is
// dropped; with nothing stored there is no key to damage, and `half` stays.
test.each([
  ['sk', 'sk'],
  ['', 'half'],
])(
  'a hidden form of the settings keeps what was typed, but no half key over the stored one "%s"',
  (key, left) => {
    // `kept` holds the form while the other screen is shown, so its state survives. Hiding it
    // still runs the cleanup of the layout effect in which `useForm` drops the half key.
    const views = (shown: 'form' | 'other') => (
      <Screens shown={shown} kept={['form']}>
        {(id) =>
          id === 'form' && (
            <Form stored={{ name: 'A', prompt: key }} useState={(fields) => useForm(fields, 'prompt')} />
          )
        }
      </Screens>
    );
    const { rerender } = render(views('form'));
    type('name', 'Ab');
    type('prompt', 'half');
    rerender(views('other'));
    rerender(views('form'));
    expect(shown()).toEqual(['Ab', left, true]);
  },
);

test('a save forgets what it has stored, and no more', async () => {
  const answer = later<boolean>();
  // The first save answers false at once; the second stays open until `answer` is resolved, which
  // leaves time to type during it.
  const onSave = vi.fn(() => answer.promise).mockResolvedValueOnce(false);
  const { container } = render(<Form stored={{ name: 'A', prompt: '' }} onSave={onSave} />);
  const save = () => act(async () => void fireEvent.submit(container.querySelector('form')!));
  type('name', 'B');
  type('prompt', 'Sow');
  await save(); // in vain
  expect(readDraft('task:7')).toEqual({ name: 'B', prompt: 'Sow' });
  await save();
  // Typed while the save of `B` and `Sow` is under way. Afterwards only the difference to what was
  // sent remains: `Bc` differs from `B`, the prompt does not.
  type('name', 'Bc');
  await act(async () => answer.resolve(true));
  expect(readDraft('task:7')).toEqual({ name: 'Bc' });
});

test('letters that are typed in the moment in which a form appears are kept', async () => {
  const page = document.body.appendChild(document.createElement('div'));
  // Resolves once React has put the form into the page, without waiting for its effects.
  const appeared = new Promise<void>((resolve) => {
    new MutationObserver(() => resolve()).observe(page, { childList: true });
  });
  const root = createRoot(page);
  // `act` would run the effects together with the drawing and so close the gap that this test
  // needs. It is switched on again for the unmount.
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: false });
  root.render(<Form stored={{ name: '', prompt: '' }} />);
  await appeared;
  // Each letter is added to what the field shows. If the first one caused no new drawing, the
  // field would fall back to empty and end as `b`.
  for (const letter of 'ab') type('name', field('name').value + letter);
  expect(field('name').value).toBe('ab');
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
  act(() => root.unmount());
});
