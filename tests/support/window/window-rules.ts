import { ignoreSecondClicks } from '../../../src/renderer/src/lib/first-click';

// As main.tsx does: the rule belongs to the window, not to single buttons.
ignoreSecondClicks();
