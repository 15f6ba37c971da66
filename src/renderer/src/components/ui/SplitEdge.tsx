import { Separator } from 'react-resizable-panels';

import { useLanguage } from '../../lib/language';

const TEXT = { en: 'Resize the columns', zh: '调整栏宽' };

/** The edge between two panels, which the pointer and the arrow keys move. */
export const SplitEdge = () => <Separator className="split-edge" aria-label={TEXT[useLanguage()]} />;
