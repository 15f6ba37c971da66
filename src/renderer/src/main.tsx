import './styles/index.css';
import { createRoot } from 'react-dom/client';

import { App } from './App';
import { initTheme } from './lib/theme';

const root = document.getElementById('root');
if (!root) throw new Error('The page has no root element');
await initTheme();
createRoot(root).render(<App />);
