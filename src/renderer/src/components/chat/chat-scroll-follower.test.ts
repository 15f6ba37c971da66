/*
 * Drives the scroll follower by hand, frame by frame, against plain objects in place of a
 * scrolling element. The table checks where a single step lands and whether another is pending;
 * the other tests cover repeated requests, stopping and an end that moves.
 */
import { expect, test } from 'vitest';

import { createChatScrollFollower } from './chat-scroll-follower';

/** A follower with fake animation frames, which run when the test calls `draw`. */
function makeFollower() {
  const frames = new Map<number, () => void>();
  let asked = 0;
  const follower = createChatScrollFollower({
    requestFrame: (draw) => {
      frames.set(++asked, draw);
      return asked;
    },
    cancelFrame: (frame) => frames.delete(frame),
  });
  return {
    ...follower,
    draw(): void {
      // Copied and cleared first, because a step may ask for the next frame while it runs; that
      // one must wait for the next `draw`.
      const waiting = [...frames.values()];
      frames.clear();
      for (const frame of waiting) frame();
    },
    countFrames: () => frames.size,
  };
}

/**
 * At a height of 400, a `scrollHeight` of 1200 puts the end at 800.
 */
const view = (scrollTop: number, scrollHeight: number) => ({ scrollTop, scrollHeight, clientHeight: 400 });

// From 0 to 800, 12% would be 96, which the cap cuts to 12. With 199,600 to go, more than five
// screens, the step lands one screen short, at 199,200. From 750, 12% of 50 gives 6, hence 756.
test.each([
  ['glides where there is far to go', view(0, 1200), {}, 12, true],
  ['leaps over what arrived all at once', view(0, 200_000), {}, 199_200, true],
  ['slows down near the end', view(750, 1200), {}, 756, true],
  ['arrives', view(799.2, 1200), {}, 800, false],
  ['goes back when it may', view(500, 700), {}, 300, false],
  ['waits for the text when it may not', view(500, 700), { preventScrollUp: true }, 500, true],
  ['rests at an end that heights round down', view(300.4, 700), { preventScrollUp: true }, 300.4, false],
  ['goes where it is told', view(0, 1000), { getTargetScrollTop: () => 50 }, 6, true],
  ['takes a place above the top for the top', view(20, 1000), { getTargetScrollTop: () => -5 }, 0, false],
])('%s', (_, container, options, scrollTop, isFollowing) => {
  const follower = makeFollower();
  follower.follow(container, options);
  follower.draw();
  expect(container.scrollTop).toBe(scrollTop);
  expect(follower.isFollowing()).toBe(isFollowing);
});

test('However often it is told to follow, one frame is on its way, and none after it was told to stop', () => {
  const follower = makeFollower();
  const container = view(0, 1200);
  for (let time = 0; time < 3; time++) follower.follow(container);
  expect(follower.countFrames()).toBe(1);

  follower.cancel();
  expect([follower.countFrames(), follower.isFollowing()]).toEqual([0, false]);
});

test('It reaches an end that moves meanwhile', () => {
  const follower = makeFollower();
  const container = view(0, 500);
  follower.follow(container);
  for (let frame = 0; frame < 200; frame++) {
    // Grows to 1000 in all, which moves the end from 100 to 600.
    if (frame < 50) container.scrollHeight += 10;
    follower.draw();
  }
  expect([container.scrollTop, follower.isFollowing()]).toEqual([600, false]);
});
