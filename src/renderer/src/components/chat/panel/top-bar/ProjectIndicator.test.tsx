/*
 * Checks that opening the menu reads the list of projects anew.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';

import { playBridge } from '../../../../../../../tests/support/window/played-bridge';
import { ProjectIndicator } from './ProjectIndicator';

test('a project whose folder was made meanwhile is offered', async () => {
  const projects = ['Garden'];
  // Copies the array at each call, so the later push cannot slip into an answer already given.
  playBridge({ projectList: async () => [...projects] });
  render(<ProjectIndicator projectId={null} onProjectChange={() => {}} />);
  projects.push('Piano');
  fireEvent.keyDown(screen.getByRole('button'), { key: 'Enter' });
  expect(await screen.findByRole('menuitemcheckbox', { name: 'Piano' })).toBeTruthy();
});
