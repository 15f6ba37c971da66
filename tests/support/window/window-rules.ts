import { afterEach } from 'vitest';

import { ignoreSecondClicks } from '../../../src/renderer/src/lib/first-click';
import { setPageLanguage } from '../../../src/renderer/src/lib/language';

// As main.tsx does: the rule belongs to the window, not to single buttons.
ignoreSecondClicks();

afterEach(() => setPageLanguage('en'));
