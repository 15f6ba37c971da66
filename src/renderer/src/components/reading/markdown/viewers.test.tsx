/*
 * Opens each viewer from a page with a text field and checks that the focus leaves the field and
 * comes back on closing.
 */
import { act, render, screen, waitFor } from '@testing-library/react';
import { type ReactNode, useState } from 'react';
import { expect, test } from 'vitest';

import { DiagramViewer } from './charts/DiagramViewer';
import { ImageLightbox } from './images/ImageLightbox';

type Viewer = (close: () => void) => ReactNode;

/** The button does not take the focus, as those of a message while somebody writes. */
function Page({ viewer }: { viewer: Viewer }) {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <textarea />
      <button type="button" onClick={() => setIsOpen(true)}>
        Open
      </button>
      {isOpen && viewer(() => setIsOpen(false))}
    </>
  );
}

test.each<[string, string, Viewer]>([
  ['an image', 'Close preview', (close) => <ImageLightbox src="data:," onClose={close} />],
  ['a diagram', 'Restore', (close) => <DiagramViewer svg="<svg/>" onClose={close} />],
])('closing the viewer of %s gives the focus back', async (_, closeLabel, viewer) => {
  render(<Page viewer={viewer} />);
  const field = screen.getByRole('textbox');
  act(() => field.focus());
  // A scripted click moves no focus, so the field still has it when the viewer mounts.
  act(() => screen.getByText('Open').click());
  // Without this check the last one would also pass for a viewer that never took the focus.
  expect(document.activeElement).not.toBe(field);
  act(() => screen.getByLabelText(closeLabel).click());
  await waitFor(() => expect(document.activeElement).toBe(field));
});
