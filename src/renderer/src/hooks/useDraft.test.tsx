import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';

import { later } from '../../../../tests/support/window/played-bridge';
import { Input } from '../components/ui/Input';
import { readDraft } from '../services/drafts';
import { useDraft } from './useDraft';

interface Stored {
  name: string;
  apiKey: string;
}

function Form({ stored, onSave }: { stored: Stored; onSave?: () => Promise<boolean> }) {
  const draft = useDraft('provider:7', { ...stored, enabled: true });
  return (
    <form onSubmit={() => onSave && void draft.save(onSave)}>
      {(['name', 'apiKey'] as const).map((key) => (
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
const shown = () => [field('name').value, field('apiKey').value, box().checked];

test('only text is there again when a form is opened anew, and no secret over a stored one', () => {
  const stored = { name: 'A', apiKey: 'sk' };
  const { rerender } = render(<Form stored={stored} />);
  type('name', 'Ab');
  type('apiKey', 'half');
  fireEvent.click(box());
  expect(shown()).toEqual(['Ab', 'half', false]);
  expect(field('name').getAttribute('aria-description')).toBe('Not saved yet');
  rerender(<Form stored={{ ...stored, name: 'Ab' }} />);
  expect(field('name').getAttribute('aria-description')).toBeNull();
  cleanup();
  expect(readDraft('provider:7')).toEqual({ name: 'Ab' });

  render(<Form stored={{ name: 'A', apiKey: '' }} />);
  type('apiKey', 'new');
  cleanup();
  render(<Form stored={{ name: 'A', apiKey: '' }} />);
  expect(shown()).toEqual(['Ab', 'new', true]);
  cleanup();
  render(<Form stored={stored} />); // a key was stored by somebody else
  expect(shown()).toEqual(['Ab', 'sk', true]);
});

test('a save forgets what it has stored, and no more', async () => {
  const answer = later<boolean>();
  const onSave = vi.fn(() => answer.promise).mockResolvedValueOnce(false);
  const { container } = render(<Form stored={{ name: 'A', apiKey: '' }} onSave={onSave} />);
  const save = () => act(async () => void fireEvent.submit(container.querySelector('form')!));
  type('name', 'B');
  type('apiKey', 'sk');
  await save(); // in vain
  expect(readDraft('provider:7')).toEqual({ name: 'B', apiKey: 'sk' });
  await save();
  type('name', 'Bc');
  await act(async () => answer.resolve(true));
  expect(readDraft('provider:7')).toEqual({ name: 'Bc' });
});

test('letters that are typed in the moment in which a form appears are kept', async () => {
  const page = document.body.appendChild(document.createElement('div'));
  const appeared = new Promise<void>((resolve) => {
    new MutationObserver(() => resolve()).observe(page, { childList: true });
  });
  const root = createRoot(page);
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: false });
  root.render(<Form stored={{ name: '', apiKey: '' }} />);
  await appeared;
  for (const letter of 'ab') type('name', field('name').value + letter);
  expect(field('name').value).toBe('ab');
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
  act(() => root.unmount());
});
