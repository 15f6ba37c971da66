/**
 * The desktop companion: a thorny little obsidian with a bramble twig on its head. It is drawn on 132 by 132 units, at
 * the moment `t` of its film, from 0 to 1. The film ends as it begins.
 */
export function drawCompanion(context, t) {
  // Computed once per frame, so that all parts move together.
  const pose = poseAt(t);
  context.clearRect(0, 0, 132, 132);
  drawShadow(context, pose);
  context.save();
  // Moves the origin to the ground under the middle of the body; from here on, negative y is up.
  // Leaning and squashing therefore happen around the feet. The shadow is drawn before this and
  // stays on the ground during a jump.
  context.translate(66, 119 - pose.jump);
  context.rotate(pose.lean);
  context.scale(pose.width, pose.height);
  // Later parts cover earlier ones: the body hides the roots of twig and thorns, and the hands lie
  // on top.
  drawFeet(context, pose);
  drawTwig(context, pose);
  drawThorns(context);
  drawBody(context);
  drawFace(context, pose);
  drawHands(context, pose);
  context.restore();
}

/** 0 outside of a span of the film, 1 in its middle. */
const swell = (t, from, to) =>
  t <= from || t >= to ? 0 : Math.sin(((t - from) / (to - from)) * Math.PI) ** 2;
/** Rises to 1, stays there and falls back. */
const hold = (t, from, to, edge = 0.04) => ease((t - from) / edge) * ease((to - t) / edge);
/**
 * A smooth step from 0 to 1, flat at both ends. In `hold(t, 0.14, 0.28)` at t = 0.16, the rising
 * edge is half done and gives 0.5, while the falling edge is still clamped to 1. A span shorter
 * than two edges would not reach 1.
 */
const ease = (x) => {
  const clamped = Math.min(1, Math.max(0, x));
  return clamped * clamped * (3 - 2 * clamped);
};

/**
 * Depends on nothing but `t`. Each movement is back at rest at 0 and at 1, which makes the loop
 * seamless; a new span has to lie between them.
 */
function poseAt(t) {
  // The square doubles the rhythm: four breaths per film, against two swings of the same sine in
  // `sway`.
  const breath = Math.sin(t * Math.PI * 4) ** 2;
  // A jump with its peak at 0.66, then a hop of about a third of that height at 0.78.
  const jump = swell(t, 0.6, 0.72) + 0.35 * swell(t, 0.74, 0.82);
  // Squashed before the take-off, after the landing and, more weakly, after the hop.
  const squash = swell(t, 0.53, 0.61) + 0.8 * swell(t, 0.7, 0.76) + 0.3 * swell(t, 0.81, 0.87);
  // `jump` is in units, up to 13; `width` and `height` are factors; `lean` and `sway` are radians;
  // `look` goes from -1 to 1 and the rest from 0 to 1. The blink around 0.295 falls between the
  // two looks and covers the turn of the eyes.
  return {
    jump: 13 * jump,
    width: 1 + 0.07 * squash - 0.03 * jump - 0.008 * breath,
    height: 1 - 0.1 * squash + 0.05 * jump + 0.018 * breath,
    lean: 0.05 * (hold(t, 0.14, 0.28) - hold(t, 0.3, 0.44)),
    look: hold(t, 0.3, 0.44) - hold(t, 0.14, 0.28),
    lids: Math.max(swell(t, 0.05, 0.1), swell(t, 0.275, 0.315), swell(t, 0.46, 0.51), swell(t, 0.9, 0.95)),
    joy: hold(t, 0.56, 0.86),
    hands: hold(t, 0.58, 0.8),
    sway:
      0.05 * Math.sin(t * Math.PI * 4) +
      0.16 * (swell(t, 0.62, 0.7) - swell(t, 0.68, 0.78) + 0.5 * swell(t, 0.76, 0.86)),
  };
}

/**
 * Shrinks and fades with the height: at a jump of 13 the opacity falls from 0.26 to 0.13 and the
 * half width from 31 to 23.2.
 */
function drawShadow(context, { jump }) {
  context.fillStyle = `rgb(20 14 36 / ${0.26 - jump * 0.01})`;
  context.beginPath();
  // An end angle of 7 is more than a full turn (about 6.28), so the canvas closes the ellipse. The
  // other round shapes do the same.
  context.ellipse(66, 122, 31 - jump * 0.6, 4.5 - jump * 0.08, 0, 0, 7);
  context.fill();
}

const BODY = new Path2D(
  'M0 -68C20 -68 36 -52 40 -31C43 -12 31 -2 0 -2C-31 -2 -43 -12 -40 -31C-36 -52 -20 -68 0 -68Z',
);
/**
 * Path, colour and opacity of each, in the coordinates of `BODY`.
 */
const FACETS = [
  ['M0 -68C-20 -68 -36 -52 -40 -31L-18 -44Z', '#6b5a9c', 0.55],
  ['M0 -68L-18 -44L8 -50Z', '#8f7cc8', 0.5],
  ['M0 -68L8 -50L29 -48C23 -60 12 -68 0 -68Z', '#5a4b87', 0.55],
  ['M-40 -31L-18 -44L-26 -14L-37 -10C-42 -16 -41 -24 -40 -31Z', '#3d3260', 0.6],
  ['M29 -48L24 -22L38 -12C43 -20 41 -40 29 -48Z', '#2a2145', 0.7],
  ['M-26 -14L0 -2C-20 -2 -32 -5 -37 -10Z', '#1a142d', 0.7],
];

function drawBody(context) {
  const stone = context.createLinearGradient(-30, -68, 26, 0);
  stone.addColorStop(0, '#54467f');
  stone.addColorStop(0.5, '#2e2549');
  stone.addColorStop(1, '#191229');
  context.fillStyle = stone;
  context.fill(BODY);
  context.save();
  // Keeps facets and glow inside the outline. The clip has to be gone before the outline is
  // stroked, or it would cut off the outer half of the line.
  context.clip(BODY);
  for (const [path, color, opacity] of FACETS) {
    context.globalAlpha = opacity;
    context.fillStyle = color;
    context.fill(new Path2D(path));
  }
  // The last facet leaves its own opacity behind, which would dim the glow.
  context.globalAlpha = 1;
  const light = context.createRadialGradient(0, 6, 4, 0, 6, 46);
  light.addColorStop(0, 'rgb(168 130 255 / 0.42)');
  light.addColorStop(1, 'rgb(168 130 255 / 0)');
  context.fillStyle = light;
  context.fillRect(-45, -70, 90, 70);
  context.restore();
  context.strokeStyle = 'rgb(205 190 255 / 0.55)';
  context.lineWidth = 1.6;
  context.stroke(BODY);
}

/** Position on the outline, angle and size of each. */
const THORNS = [
  [-37, -42, -1.05, 1],
  [-27, -57, -0.65, 1.1],
  [27, -57, 0.65, 1.1],
  [37, -42, 1.05, 1],
  [-41, -25, -1.5, 0.8],
  [41, -25, 1.5, 0.8],
];

/**
 * A thorn points up around its own origin and is then moved, turned and scaled there. Its base
 * reaches below the outline, where the body covers it.
 */
function drawThorns(context) {
  for (const [x, y, angle, size] of THORNS) {
    context.save();
    context.translate(x, y);
    context.rotate(angle);
    context.scale(size, size);
    context.fillStyle = '#4a3c74';
    context.strokeStyle = 'rgb(205 190 255 / 0.5)';
    context.lineWidth = 1.4;
    const thorn = new Path2D('M-6 4C-4 -2 -2 -7 1 -11C2 -6 4 -1 6 4Z');
    context.fill(thorn);
    context.stroke(thorn);
    context.restore();
  }
}

function drawTwig(context, { sway }) {
  context.save();
  // The root lies just below the top of the body, at -68. Leaves and berry are drawn in the turned
  // coordinates and swing along.
  context.translate(0, -66);
  context.rotate(sway);
  context.strokeStyle = '#5d8a4f';
  context.lineWidth = 3;
  context.lineCap = 'round';
  context.stroke(new Path2D('M0 3C-1 -5 1 -10 6 -14'));
  // The leaves add some sway to that of the twig, so they swing further than it does.
  drawLeaf(context, -1, -5, -0.95 + sway * 1.5, 1);
  drawLeaf(context, 3, -10, 0.95 + sway, 0.85);
  drawBerry(context, 7, -17);
  context.restore();
}

function drawLeaf(context, x, y, angle, size) {
  context.save();
  context.translate(x, y);
  context.rotate(angle);
  context.scale(size, size);
  const green = context.createLinearGradient(-5, 0, 5, 0);
  green.addColorStop(0, '#8ecb74');
  green.addColorStop(1, '#5c9a4f');
  context.fillStyle = green;
  context.fill(new Path2D('M0 1C-8 -4 -7 -13 0 -19C7 -13 8 -4 0 1Z'));
  context.strokeStyle = 'rgb(46 84 40 / 0.65)';
  context.lineWidth = 1.1;
  context.stroke(new Path2D('M0 0V-14M0 -5L-3.5 -8.5M0 -8L3.5 -11.5'));
  context.restore();
}

const DRUPELETS = [
  [-3.4, -2],
  [0, -3.6],
  [3.4, -2],
  [-4, 1.6],
  [0, 0.6],
  [4, 1.6],
  [-2.2, 4.6],
  [2.2, 4.6],
];

function drawBerry(context, x, y) {
  for (const [dx, dy] of DRUPELETS) {
    // The upper drupelets, up to a `dy` of 0.6, are lighter than the two lower rows.
    context.fillStyle = dy > 1 ? '#a32f66' : '#c9447f';
    context.beginPath();
    context.arc(x + dx, y + dy, 2.9, 0, 7);
    context.fill();
    context.fillStyle = 'rgb(255 225 240 / 0.75)';
    context.beginPath();
    context.arc(x + dx - 0.9, y + dy - 1, 0.8, 0, 7);
    context.fill();
  }
}

function drawFeet(context, { jump }) {
  for (const side of [-1, 1]) {
    context.fillStyle = '#2e2549';
    context.strokeStyle = 'rgb(205 190 255 / 0.5)';
    context.lineWidth = 1.4;
    context.beginPath();
    // The feet are drawn in the coordinates of the body; at the top of a jump they hang about 1.6
    // units lower and turn outwards.
    context.ellipse(side * 15, -1 + jump * 0.12, 9, 5, side * (0.05 + jump * 0.03), 0, 7);
    context.fill();
    context.stroke();
  }
}

function drawHands(context, { hands }) {
  for (const side of [-1, 1]) {
    context.save();
    context.translate(side * (34 + hands * 4), -20 - hands * 14);
    // The hand is drawn 4 units from its pivot. Turning from 0.5 to -2.5 radians swings it from
    // hanging down to pointing up.
    context.rotate(side * (0.5 - hands * 3));
    context.fillStyle = '#43366b';
    context.strokeStyle = 'rgb(205 190 255 / 0.55)';
    context.lineWidth = 1.4;
    context.beginPath();
    context.ellipse(0, 4, 5, 8, 0, 0, 7);
    context.fill();
    context.stroke();
    context.restore();
  }
}

function drawFace(context, { look, lids, joy }) {
  const x = look * 4;
  for (const side of [-1, 1]) {
    // A closed eye keeps 7 % of its height and stays visible as a line.
    drawEye(context, side * 14.5 + x, -31, look, Math.max(0.07, 1 - lids), joy);
    context.fillStyle = `rgb(255 140 170 / ${0.4 + joy * 0.25})`;
    context.beginPath();
    context.ellipse(side * 24 + x, -18.5, 5, 3, 0, 0, 7);
    context.fill();
  }
  context.strokeStyle = '#f4eaff';
  context.lineWidth = 1.9;
  context.lineCap = 'round';
  context.beginPath();
  // y grows downwards, so this arc runs through the bottom of the circle and makes a smile.
  context.arc(x, -20.5 - joy, 3.6 + joy * 1.2, 0.25, Math.PI - 0.25);
  context.stroke();
  if (joy > 0.5) {
    context.fillStyle = '#ff9fb5';
    // Fills the path just stroked; the canvas closes it with a straight line, which opens the
    // mouth.
    context.fill();
  }
}

function drawEye(context, x, y, look, open, joy) {
  context.save();
  context.translate(x, y);
  // Flattens iris, pupil and highlights together around the middle of the eye.
  context.scale(1, open);
  const iris = context.createRadialGradient(0, 3, 1, 0, 0, 11);
  iris.addColorStop(0, '#fff3c4');
  iris.addColorStop(0.55, '#ffd15c');
  iris.addColorStop(1, '#f29b38');
  context.shadowColor = 'rgb(255 200 90 / 0.6)';
  context.shadowBlur = 10;
  context.fillStyle = iris;
  context.beginPath();
  context.ellipse(0, 0, 8.6, 10 + joy * 0.6, 0, 0, 7);
  context.fill();
  // Otherwise pupil and highlights would glow as well.
  context.shadowBlur = 0;
  context.fillStyle = '#1d1430';
  context.beginPath();
  context.ellipse(look * 2.4, 0.6, 4.9 + joy * 0.7, 6.6 + joy * 0.6, 0, 0, 7);
  context.fill();
  context.fillStyle = '#ffffff';
  context.beginPath();
  context.arc(look * 2.4 - 1.8, -2.6, 2.1, 0, 7);
  context.arc(look * 2.4 + 1.9, 3, 1.1, 0, 7);
  context.fill();
  context.restore();
}
