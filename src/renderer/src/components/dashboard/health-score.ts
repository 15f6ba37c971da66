const BANDS = [
  { from: 80, label: 'Healthy', stroke: '#22c55e' },
  { from: 60, label: 'Fair', stroke: '#eab308' },
  { from: 40, label: 'Needs Work', stroke: '#f97316' },
  { from: 0, label: 'Critical', stroke: '#ef4444' },
];

const bandOf = (score: number) => BANDS.find(({ from }) => score >= from) ?? BANDS.at(-1)!;

export const scoreLabel = (score: number): string => bandOf(score).label;

/** The colour of the ring. */
export const scoreStroke = (score: number): string => bandOf(score).stroke;

/** The same hue for texts, mixed with the colour of the page's text until it can be read on any card. */
export const scoreColor = (score: number): string =>
  `color-mix(in oklab, ${scoreStroke(score)} 55%, var(--color-foreground))`;
