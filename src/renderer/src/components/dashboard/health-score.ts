import type { Language } from '../../../../shared/types/settings';

const BANDS = [
  { from: 80, en: 'Healthy', zh: '健康', stroke: '#22c55e' },
  { from: 60, en: 'Fair', zh: '尚可', stroke: '#eab308' },
  { from: 40, en: 'Needs Work', zh: '有待整理', stroke: '#f97316' },
  { from: 0, en: 'Critical', zh: '亟需整理', stroke: '#ef4444' },
];

const bandOf = (score: number) => BANDS.find(({ from }) => score >= from) ?? BANDS.at(-1)!;

export const scoreLabel = (score: number, language: Language): string => bandOf(score)[language];

/** The colour of the ring. */
export const scoreStroke = (score: number): string => bandOf(score).stroke;

/** The same hue for texts, mixed with the colour of the page's text until it can be read on any card. */
export const scoreColor = (score: number): string =>
  `color-mix(in oklab, ${scoreStroke(score)} 55%, var(--color-foreground))`;
