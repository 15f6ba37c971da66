import './styles/index.css';
import { createRoot } from 'react-dom/client';

import { App, screenFetched } from './App';
import { copyWithoutStyles } from './components/reading/copy-without-styles';
import { watchStart } from './hooks/chat/last-active-conversation';
import { ignoreSecondClicks } from './lib/first-click';
import { startGlow } from './lib/glow';
import { initLanguage } from './lib/language';
import { keepEscapeInLists } from './lib/list-escape';
import { printWhenDrawn } from './lib/print-when-drawn';
import { startResting } from './lib/resting';
import { initTheme } from './lib/theme';
import { startTooltips } from './lib/tooltips';
import { isPetWindow } from './lib/window-kind';
import { loadDrafts } from './services/drafts';

const root = document.getElementById('root');
if (!root) throw new Error('The page has no root element');

// Not `await`: at the top of a module it keeps the bundler from merging small files.
void Promise.all([initTheme(), initLanguage(), loadDrafts().catch(() => {}), screenFetched]).then(() => {
  keepEscapeInLists();
  ignoreSecondClicks();
  copyWithoutStyles();
  printWhenDrawn();
  // The browser would open its own help on the web.
  window.addEventListener('keydown', (event) => event.key === 'F1' && event.preventDefault());
  if (!isPetWindow()) {
    startGlow();
    watchStart();
  }
  startTooltips();
  startResting();
  createRoot(root).render(<App />);
});
