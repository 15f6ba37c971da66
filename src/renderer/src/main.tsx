import './styles/index.css';
import { createRoot } from 'react-dom/client';

import { App, screenFetched } from './App';
import { startGlow } from './lib/glow';
import { keepEscapeInLists } from './lib/list-escape';
import { initTheme } from './lib/theme';
import { startTooltips } from './lib/tooltips';
import { isPetWindow } from './lib/window-kind';

const root = document.getElementById('root');
if (!root) throw new Error('The page has no root element');

await initTheme();
await screenFetched;
keepEscapeInLists();
if (!isPetWindow()) startGlow();
startTooltips();
createRoot(root).render(<App />);
