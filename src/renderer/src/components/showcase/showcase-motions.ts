/*
 * Plays the showcase's animations with anime.js on elements looked up by their `data-motion` name.
 * The methods that start a motion go through `play`, which reverts the previous run under that
 * name, finds the elements afresh, makes them visible and keeps the new run in a shared map.
 * Motions of the chat pass a check for reduced motion first. `stop` reverts whatever the map
 * holds, so the owner should call it before dropping the root element.
 */
import { animate, createTimeline, stagger } from 'animejs';

import { prefersReducedMotion } from '../../lib/prefers-reduced-motion';

/**
 * Red, green and blue without the surrounding `rgba()`, so that each use can add its own opacity.
 */
const INDIGO = '99, 102, 241';
const RED = '239, 68, 68';

/**
 * In pixels, measured from the spot where the layout puts the dot.
 */
const ORBIT_RADIUS = 60;
/** The dots circle for about this long, in whole turns; endless motion would keep the processor busy. */
const ORBIT_MS = 30_000;

/**
 * A shadow without offset. Size 0 gives no visible blur, so a tween from `glow(0, …)` to `glow(16,
 * …)` makes the light grow out of the edge.
 */
const glow = (size: number, color: string, opacity: number) => `0 0 ${size}px rgba(${color}, ${opacity})`;
/**
 * `loop: 1` means one repeat after the first run, and `alternate` plays it backwards. A duration
 * of 300 therefore takes 600 ms in total and ends where it began.
 */
const THERE_AND_BACK = { loop: 1, alternate: true, ease: 'inOutSine' };

/**
 * Derived from the function, so a motion added there is part of the type at once.
 */
export type ShowcaseMotions = ReturnType<typeof createShowcaseMotions>;

/**
 * The motions of the showcase, on the elements below `root` that name them in `data-motion`. Each can be played again at
 * any time: what is left of its last play is undone first.
 */
export function createShowcaseMotions(root: HTMLElement) {
  // The latest run for each name. Finished runs stay in it too, because their final inline styles
  // still have to be undone before a replay or on `stop`.
  const playing = new Map<string, { revert(): unknown }>();
  // Queries the DOM at each call, so elements rendered since the last play are included.
  const find = (name: string) => [...root.querySelectorAll<HTMLElement>(`[data-motion="${name}"]`)];

  function play(name: string, start: (elements: HTMLElement[]) => { revert(): unknown }): void {
    // Must come before the new run starts; otherwise the old one could go on writing to the same
    // styles, or be reverted over the new one's values.
    playing.get(name)?.revert();
    const elements = find(name);
    // An inline style wins over an ordinary stylesheet rule that keeps the elements hidden until
    // their motion begins.
    for (const element of elements) element.style.visibility = 'visible';
    playing.set(name, start(elements));
  }

  /** The motions of the chat, which the person can do without; those of the page itself always play. */
  const playInChat: typeof play = (name, start) => {
    // The preference is read at each play, so a change applies from the next one. When motion is
    // reduced, `play` is skipped altogether: nothing is reverted, and no visibility is set.
    if (!prefersReducedMotion()) play(name, start);
  };

  return {
    suggestions: () =>
      playInChat('suggestion', (rows) =>
        animate(rows, {
          opacity: [0, 1],
          translateY: [12, 0],
          duration: 350,
          delay: stagger(80),
          ease: 'outCubic',
        }),
      ),
    // Both colors use the name 'tool', so a red glow replaces an indigo one that is still running.
    toolGlow: (color: 'indigo' | 'red') =>
      playInChat('tool', (card) => {
        const rgb = color === 'red' ? RED : INDIGO;
        return animate(card, {
          boxShadow: [glow(0, rgb, 0.4), glow(16, rgb, 0.4)],
          duration: 300,
          ...THERE_AND_BACK,
        });
      }),
    bubble: () =>
      playInChat('bubble', (bubble) =>
        animate(bubble, { opacity: [0, 1], translateY: [16, 0], duration: 350, ease: 'outCubic' }),
      ),
    reasoningDone: () =>
      playInChat('reasoning', (card) =>
        animate(card, {
          borderColor: [`rgba(${INDIGO}, 0.4)`, `rgba(${INDIGO}, 0.8)`],
          boxShadow: [glow(0, INDIGO, 0.25), glow(12, INDIGO, 0.25)],
          duration: 500,
          ...THERE_AND_BACK,
        }),
      ),
    threadSwitch: () =>
      playInChat('thread', (pane) =>
        animate(pane, { opacity: [0, 1], translateX: [-4, 0], duration: 300, ease: 'outCubic' }),
      ),

    // The offsets count back from the end of the timeline so far. With 10 letters the last one
    // ends at 9 × 40 + 600 = 960 ms, the subtitle runs from 760 to 1260 ms, and the line from 960
    // to 1560 ms.
    hero: () =>
      play('hero-letter', (letters) =>
        createTimeline()
          .add(letters, {
            opacity: [0, 1],
            translateY: [40, 0],
            rotateX: [-90, 0],
            duration: 600,
            delay: stagger(40),
            ease: 'outBack(1.7)',
          })
          .add(
            find('hero-subtitle'),
            { opacity: [0, 1], translateY: [20, 0], duration: 500, ease: 'outCubic' },
            '-=200',
          )
          .add(find('hero-line'), { scaleX: [0, 1], duration: 600, ease: 'inOutQuart' }, '-=300'),
      ),
    // The range spreads the delays between 0 and 800 ms in random order, however many cards there
    // are, so the last one lands after about 1300 ms.
    palette: () =>
      play('color', (cards) =>
        animate(cards, {
          opacity: [0, 1],
          translateY: [60, 0],
          scale: [0.8, 1],
          duration: 500,
          delay: stagger([0, 800], { from: 'random' }),
          ease: 'outBack(1.4)',
        }),
      ),
    orbit: () =>
      play('dot', (dots) => {
        const timeline = createTimeline().add(dots, {
          opacity: [0, 1],
          scale: [0, 1],
          duration: 300,
          delay: stagger(80),
          ease: 'outBack(2)',
        });
        // Read once, before the loop, because each `add` below lengthens the timeline; read inside
        // it, each dot would wait for the one before. With 5 dots it is 4 × 80 + 300 = 620 ms.
        const start = timeline.duration;
        dots.forEach((dot, index) => {
          // Later dots are slower: the first takes 3000 ms for a turn, the third 3600 ms.
          const turnMs = 3000 + 300 * index;
          // Rounded to whole turns so that each dot stops at the angle where it started. At 3600
          // ms a turn, 8.33 becomes 8 turns, or 28.8 seconds.
          const turns = Math.round(ORBIT_MS / turnMs);
          // A plain object for the timeline to animate. `turn` is a fraction of the circle, so 4
          // dots start at 0, 0.25, 0.5 and 0.75; `reach` goes from 0 in the center to 1 on the
          // orbit.
          const place = { turn: index / dots.length, reach: 0 };
          const move = () => {
            const angle = place.turn * 2 * Math.PI;
            const radius = ORBIT_RADIUS * place.reach;
            // Writes the separate CSS property `translate`, so it does not overwrite the
            // `transform` that the scaling uses.
            dot.style.translate = `${radius * Math.cos(angle)}px ${radius * Math.sin(angle)}px`;
          };
          // Both tweens start together: one moves the dot outwards while the other turns it. Only
          // the longer one calls `move`, which reads both values.
          timeline
            .add(place, { reach: 1, duration: 300, ease: 'outCubic' }, start)
            .add(
              place,
              { turn: place.turn + turns, duration: turns * turnMs, ease: 'linear', onUpdate: move },
              start,
            );
        });
        return {
          revert() {
            timeline.revert();
            // The timeline knows only `place`, not this style written by hand, so its own revert
            // would leave the dots displaced.
            for (const dot of dots) dot.style.translate = '';
          },
        };
      }),
    reveal: () =>
      play('thought', (cards) => {
        const timeline = createTimeline();
        cards.forEach((card, index) => {
          const arrival = { opacity: [0, 1], translateY: [30, 0], rotateY: [-15, 0] };
          // Each later card starts 200 ms before the previous one ends: at 0, 300, 600 ms and so
          // on.
          timeline.add(card, { ...arrival, duration: 500, ease: 'outCubic' }, index === 0 ? 0 : '-=200');
        });
        // All cards glow together, starting 300 ms before the last has arrived. With 3 cards that
        // is at 1100 − 300 = 800 ms.
        return timeline.add(
          cards,
          { boxShadow: [glow(0, INDIGO, 0.3), glow(20, INDIGO, 0.3)], duration: 800, ...THERE_AND_BACK },
          '-=300',
        );
      }),

    stop(): void {
      for (const motion of playing.values()) motion.revert();
      // Forgets the reverted runs, so a later play does not revert them a second time.
      playing.clear();
    },
  };
}
