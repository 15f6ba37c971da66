/*
 * Compares the markup written by hand in index.html with what `LoadingScreen` renders, so that
 * neither changes alone.
 */
import { render } from '@testing-library/react';
import { expect, test } from 'vitest';

import page from '../../../index.html?raw';
import { LoadingScreen } from './Skeleton';

test('the page holds the loading screen before any script has run', () => {
  const { container } = render(<LoadingScreen />);
  const written = /<div id="root">([\s\S]*)<\/div>\s*<script type="module"/.exec(page)?.[1] ?? '';
  // Drops line breaks with their indentation, and writes `<img />` as `<img>`, the form that
  // `innerHTML` gives.
  expect(written.replace(/\s*\n\s*/g, '').replaceAll(' />', '>')).toBe(container.innerHTML);
});
